import QtQuick
import KorIcon 1.0
import KorTS 1.0
import "../../custom"

/// Stands in the editor's place until there is a script.
Column {
    id: invitation

    signal createClicked()

    spacing: 24

    CustomText {
        anchors.horizontalCenter: parent.horizontalCenter
        text: TS.korTr("create_your_first_script")
        font { pixelSize: 20; weight: Font.Medium }
    }
    TeleprompterMainButton {
        anchors.horizontalCenter: parent.horizontalCenter
        height: 44
        glyph: KorIcon.iconAdd
        text: TS.korTr("create_script")
        onClicked: invitation.createClicked()
    }
}
