import QtQuick
import KorIcon 1.0
import KorTS 1.0
import KorUI 1.0
import "../../custom"

/// Stands on the dark panel while the stream opens.
Column {
    spacing: 16

    KorIconText {
        anchors.horizontalCenter: parent.horizontalCenter
        width: 70
        height: 57
        text: KorIcon.iconCamera
        colorNormal: KorUI.white20
    }
    Text {
        text: TS.korTr("preview_open")
        color: KorUI.white70
        font { family: KorUI.fontFamily; pixelSize: 16 }
    }
}
