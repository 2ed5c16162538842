import QtQuick
import QtQuick.Controls.Basic
import QtQuick.Layouts
import KorIcon 1.0
import KorTS 1.0
import KorUI 1.0
import Webcam 1.0
import "../../custom"

/// One recorded meeting in the list; a click plays it.
AbstractButton {
    id: row

    required property int index
    /// An entry of AiRecordingViewModel.meetings.
    required property var modelData
    readonly property string marks: modelData.markCount === 1 ? TS.korTr("airecording.one_mark")
                                                              : TS.korTr("airecording.marks").arg(modelData.markCount)

    objectName: "meetingRow"
    padding: 10
    horizontalPadding: 12
    hoverEnabled: true
    focusPolicy: Qt.TabFocus
    text: modelData.started
    Accessible.description: TS.korTr("play")
    onClicked: AiRecordingViewModel.playMeeting(index)

    background: Rectangle {
        radius: 10
        color: row.hovered ? KorUI.block01 : "transparent"
        border { width: row.visualFocus ? 1 : 0; color: KorUI.brandGreen }
    }
    contentItem: RowLayout {
        spacing: 12

        Rectangle {
            implicitWidth: 40
            implicitHeight: 40
            radius: 10
            color: KorUI.brandTransparent

            KorIconText {
                anchors.centerIn: parent
                width: 20
                height: 20
                text: row.hovered || row.visualFocus ? KorIcon.iconPlay : KorIcon.iconMicfill
                colorNormal: KorUI.brandText
            }
        }
        Column {
            Layout.fillWidth: true

            CustomText {
                anchors.left: parent.left
                text: row.text
                font { pixelSize: 14; weight: Font.Medium }
            }
            Row {
                anchors.left: parent.left
                spacing: 12

                CustomText {
                    text: row.modelData.duration
                    colorNormal: KorUI.text03
                }
                CustomText {
                    visible: row.modelData.markCount > 0
                    text: row.marks
                    colorNormal: KorUI.text03
                }
                CustomText {
                    visible: row.modelData.interrupted
                    text: TS.korTr("airecording.interrupted")
                    colorNormal: KorUI.isLightMode ? Qt.darker(KorUI.warning, 1.4) : KorUI.warning
                }
            }
        }
        IconButton {
            glyph: KorIcon.iconFolder
            glyphSize: 18
            text: TS.korTr("airecording.open_folder")
            onClicked: {
                Previewer.showFolder(row.modelData.folder)
                AiRecordingViewModel.refreshMeetings()
            }
        }
    }

    HoverHandler { cursorShape: Qt.PointingHandCursor }
}
