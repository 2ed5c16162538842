import QtQuick
import QtQuick.Controls.Basic
import QtQuick.Layouts
import QtQuick.Templates as T
import KorTS 1.0
import KorUI 1.0
import Webcam 1.0
import "../../custom"

/// Announces an important update of the program or of a camera's firmware.
UpdateSheet {
    id: sheet

    /// False: it is about the firmware.
    property bool isAppUpdate: false
    /// The update can't be put off, and the program ends for it.
    property bool isForceUpdate: false
    /// That of the message boxes.
    readonly property Item queue: T.Overlay.overlay

    /// The download of the firmware was started.
    signal okClicked()

    function updateProgram() {
        AppUpgradeTask.downloadClient()
        if (!isForceUpdate)
            return
        Previewer.stopRecording(PreviewRecordEnums.FinishRecordReason.AppClosed)
        Qt.exit(0)
    }

    function updateFirmware() {
        FWTask.downloadFirmware()
        okClicked()
    }

    z: isAppUpdate ? 11 : 10

    contentItem: ColumnLayout {
        spacing: 16

        ProductLine {
            picture: sheet.isAppUpdate ? "qrc:/image/logo_image" : Zeruzezera.getCameraImage(FWTask.cameraType)
            title: sheet.isAppUpdate ? Settings.appName() : FWTask.displayName
            description: sheet.isAppUpdate ? Settings.getVersion() : TS.korTr("fw_version") + FWTask.curVersion
        }
        Rectangle {
            Layout.fillWidth: true
            implicitHeight: 156
            radius: 8
            color: KorUI.block01

            Flickable {
                anchors.fill: parent
                contentHeight: notes.height + 2 * notes.y
                boundsBehavior: Flickable.StopAtBounds
                clip: true

                ScrollBar.vertical: ThinScrollBar { opacity: pointer.hovered || active ? 1 : 0 }

                HoverHandler { id: pointer }
                ReleaseNotes {
                    id: notes
                    x: 16
                    y: 16
                    width: parent.width - 2 * x
                    heading: TS.korTr("update_version")
                             + (sheet.isAppUpdate ? AppUpgradeTask.updateVersion : FWTask.updateShowVersion)
                    lines: sheet.isAppUpdate ? AppUpgradeTask.updateNotes : FWTask.updateNotes
                }
            }
        }
        Text {
            Layout.fillWidth: true
            visible: text !== ""
            text: !sheet.isAppUpdate ? TS.korTr("pop_firmware_downloaded_des")
                  : sheet.isForceUpdate ? TS.korTr("update_required") : ""
            wrapMode: Text.Wrap
            color: KorUI.text02
            font { family: KorUI.fontFamily; pixelSize: 13 }
        }
        Row {
            Layout.topMargin: 4
            Layout.alignment: Qt.AlignRight
            spacing: 12

            DialogButton {
                visible: !sheet.isForceUpdate
                text: TS.korTr("not_updated_temporarily")
                onClicked: {
                    sheet.isAppUpdate ? Settings.setAppIgnoreUpdateTime() : Settings.setFirmwareIgnoreUpdateTime()
                    sheet.close()
                }
            }
            DialogButton {
                primary: true
                text: TS.korTr("immediate_updating")
                onClicked: {
                    sheet.isAppUpdate ? sheet.updateProgram() : sheet.updateFirmware()
                    if (!sheet.isForceUpdate)
                        sheet.close()
                }
            }
        }
    }
}
