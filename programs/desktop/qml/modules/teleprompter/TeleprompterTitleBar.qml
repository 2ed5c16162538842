import QtQuick
import QtQuick.Layouts
import KorIcon 1.0
import KorTS 1.0
import KorUI 1.0
import Webcam 1.0
import "../../custom"

/// The player's upper bar: what it shows, and the two ways back to the scripts.
TeleprompterBar {
    id: bar

    /// A press on one of these doesn't move the window.
    readonly property var buttons: [edit, close]

    signal editClicked()
    signal closeClicked()

    RowLayout {
        anchors { fill: parent; margins: 15 }
        spacing: 8

        Rectangle {
            Layout.preferredWidth: 36
            Layout.preferredHeight: 36
            radius: 10
            color: KorUI.brandTransparent

            KorIconText {
                anchors.centerIn: parent
                width: 20
                height: 20
                text: KorIcon.iconAVoiceovercue
                colorNormal: KorUI.brandGreen
            }
        }
        Column {
            Layout.fillWidth: true

            CustomText {
                width: parent.width
                text: TeleprompterZeruzezera.activeScriptTitle
                font { pixelSize: 13; weight: Font.Medium }
                maximumLineCount: 1
                horizontalAlignment: Text.AlignLeft
                truncatedToolTipEnabled: true
            }
            CustomText {
                anchors.left: parent.left
                visible: text !== ""
                text: TeleprompterViewModel.formatTimestamp(TeleprompterZeruzezera.activeScriptUpdatedAt)
                font.pixelSize: 11
                colorNormal: KorUI.text04
            }
        }
        IconButton {
            id: edit
            objectName: "editScript"
            implicitWidth: 26
            implicitHeight: 26
            glyph: KorIcon.iconEdit
            text: TS.korTr("edit")
            onClicked: bar.editClicked()
        }
        CustomButton {
            id: close
            objectName: "closePlayer"
            implicitWidth: 26
            implicitHeight: 26
            focusPolicy: Qt.TabFocus
            showInco: true
            pictext: KorIcon.iconGuanbi
            picW: 16
            picH: 16
            iconColor: KorUI.error
            bgColor: KorUI.error20
            bgColorHover: KorUI.error30
            text: TS.korTr("video_audio_close")
            onClicked: bar.closeClicked()

            Hint { text: close.text }
        }
    }
}
