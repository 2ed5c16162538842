import QtQuick
import QtQuick.Layouts
import KorTS 1.0
import KorUI 1.0
import Webcam 1.0
import "../others"

/// Follows one firmware from its download to the end of the camera's upgrade.
UpdateSheet {
    id: sheet

    /// The state of FWTask that it tells of. An outcome stays, also when the task goes on to its next check.
    property int stage: FWTask.None
    /// The camera that it is about. The task turns to another one at its end.
    property string cameraName
    /// The camera must be plugged in again before it goes on.
    property bool replug: false
    /// Only shows that the camera works; it doesn't tell how far it is.
    property real upgradeProgress: 0

    readonly property bool hasEnded: stage === FWTask.UpgradeSuccess || stage === FWTask.UpgradeFailed
    readonly property bool hasFailed: stage === FWTask.DownloadFailed || stage === FWTask.UpgradeFailed
    readonly property bool beforeUpgrade: stage <= FWTask.Downloaded
    readonly property var shown: {
        if (replug)
            return { title: TS.korTr("Please replug the camera and wait for several minutes."), text: "" }
        switch (stage) {
        case FWTask.DownloadFailed:
            return { title: TS.korTr("pop_firmware_downloadfailed_title"), text: TS.korTr("pop_firmware_downloadfailed_des") }
        case FWTask.Downloaded:
            return { title: TS.korTr("pop_firmware_downloaded_tit"), text: TS.korTr("pop_firmware_downloaded_des"), progress: 1 }
        case FWTask.Prepare:
        case FWTask.Uploading:
            return { title: TS.korTr("pop_firmware_uploading_tit"), text: TS.korTr("fw_update_trans"),
                     progress: FWTask.uploadProgress / 100 }
        case FWTask.Upgrading:
            return { title: TS.korTr("pop_firmware_upgrading_tit"), text: TS.korTr("pop_firmware_upgrading_des"),
                     progress: upgradeProgress }
        case FWTask.UpgradeSuccess:
            return { title: TS.korTr("pop_firmware_upgraded_title"), text: TS.korTr("pop_firmware_upgraded_des"), progress: 1 }
        case FWTask.UpgradeFailed:
            return { title: TS.korTr("pop_firmware_upgradefailed_title"), text: failureAdvice() }
        default:
            return { title: TS.korTr("pop_firmware_downloading_tit"),
                     text: TS.korTr("downloading_firmware%1_current_firmware_%2").arg(FWTask.updateShowVersion).arg(FWTask.curShowVersion),
                     progress: FWTask.downloadProgress }
        }
    }

    function failureAdvice() {
        const link = (path, text) => Website.isSetUp ? `<a href="${path}">${text}</a>` : text
        return TS.korTr("pop_firmware_upgradefailed_des1")
               + link(Website.cameraHelpPath(FWTask.cameraType), TS.korTr("Korvel_official_website"))
               + TS.korTr("pop_firmware_upgradefailed_des2")
               + link(Website.customerServicePath, TS.korTr("customer_service")) + TS.korTr("more_details")
    }

    function followTask() {
        stage = FWTask.state
        replug = false
        upgradeProgress = 0
    }

    onAboutToShow: {
        cameraName = FWTask.displayName
        followTask()
    }

    Connections {
        target: FWTask
        enabled: sheet.visible && !sheet.hasEnded

        // An earlier state means that the download was cancelled, or that the task has turned to another camera.
        function onStateChanged() { FWTask.state >= FWTask.Downloading ? sheet.followTask() : sheet.close() }
        function onReconnectDevice() { sheet.replug = true }
    }
    Connections {
        target: Zeruzezera

        function onCameraChanged() {
            const cameraLost = !Zeruzezera.camera && (sheet.beforeUpgrade || sheet.stage === FWTask.Upgrading)
            const pluggedInAgain = Zeruzezera.camera && sheet.stage === FWTask.UpgradeFailed
            if (cameraLost || pluggedInAgain)
                sheet.close()
        }
    }
    Timer {
        interval: 1000
        repeat: true
        running: sheet.visible && sheet.stage === FWTask.Upgrading
        onTriggered: sheet.upgradeProgress = Math.min(sheet.upgradeProgress + 0.006, 0.92)
    }

    contentItem: ColumnLayout {
        spacing: 12

        Text {
            Layout.fillWidth: true
            Layout.bottomMargin: -6
            text: sheet.cameraName
            textFormat: Text.PlainText
            elide: Text.ElideRight
            horizontalAlignment: Text.AlignLeft
            color: KorUI.text03
            font { family: KorUI.fontFamily; pixelSize: 12 }
        }
        Text {
            Layout.fillWidth: true
            text: sheet.shown.title
            wrapMode: Text.Wrap
            color: KorUI.text01
            font { family: KorUI.fontFamily; pixelSize: 16; weight: Font.Medium }
        }
        Text {
            id: description
            Layout.fillWidth: true
            visible: text !== ""
            text: sheet.shown.text
            // The other texts name versions that come from a server.
            textFormat: sheet.stage === FWTask.UpgradeFailed ? Text.StyledText : Text.PlainText
            wrapMode: Text.Wrap
            color: KorUI.text02
            linkColor: KorUI.isLightMode ? "#00B26B" : "#0FB874"
            font { family: KorUI.fontFamily; pixelSize: 13 }
            onLinkActivated: link => Website.open(link)

            HoverHandler { cursorShape: description.hoveredLink === "" ? Qt.ArrowCursor : Qt.PointingHandCursor }
        }
        PercentBar {
            Layout.topMargin: 8
            visible: sheet.shown.progress !== undefined
            value: sheet.shown.progress ?? 0
            // The camera takes seconds to get ready, and minutes on a PC that lacks the driver.
            indeterminate: sheet.stage === FWTask.Prepare
        }
        // The end of the download brings the second button, which mustn't come up under a pointer that is to cancel.
        RowLayout {
            Layout.topMargin: 8
            visible: sheet.beforeUpgrade || sheet.hasEnded

            DialogButton {
                visible: sheet.beforeUpgrade
                text: sheet.hasFailed ? TS.korTr("Got it") : TS.korTr("pop_cancel")
                onClicked: {
                    FWTask.cancleloadFirmware()
                    sheet.close()
                }
            }
            Item { Layout.fillWidth: true }
            DialogButton {
                primary: true
                visible: sheet.stage === FWTask.Downloaded || sheet.hasEnded
                text: sheet.hasEnded ? TS.korTr("Got it") : TS.korTr("pop_renew")
                onClicked: sheet.hasEnded ? sheet.close() : FWTask.upgradeFirmware()
            }
        }
    }
}
