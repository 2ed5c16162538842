import QtQuick
import KorTS 1.0
import KorUI 1.0
import "popup"

/// The tooltip of a toolbar button: a window of its own, since the toolbar has no room for it.
ToolbarPopup {
    id: tip

    property string contentText: TS.korTr("moreset_key_board")

    flags: Qt.ToolTip | Qt.FramelessWindowHint | Qt.WindowStaysOnTopHint | Qt.WindowTransparentForInput
    width: Math.ceil(words.implicitWidth) + 16
    height: 28
    radius: 8

    Text {
        id: words
        anchors.centerIn: parent
        text: tip.contentText
        textFormat: Text.PlainText
        color: KorUI.text01
        font { family: KorUI.fontFamily; pixelSize: 13 }
    }
}
