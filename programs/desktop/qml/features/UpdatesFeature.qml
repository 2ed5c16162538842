pragma ComponentBehavior: Bound

import QtQuick
import KorViews 1.0
import Webcam 1.0
import "../custom"
import "../modules/cuspopup"
import "../modules/others"

/// The windows that announce an update, and the one that follows a firmware's way into the camera.
Item {
    id: feature

    /// The entrance of the first camera is over; until then no update is announced.
    required property bool coldStartPlayed

    readonly property bool showsCamera: coldStartPlayed && Zeruzezera.camera !== null
    /// What was found during the start has been announced.
    property bool caughtUp: false

    function announceProgram(important) {
        if (!coldStartPlayed)
            return
        if (AppUpgradeTask.forceUpdate || important)
            programUpdate.open({ isForceUpdate: AppUpgradeTask.forceUpdate })
        else
            programUpdate.close()
    }

    // After a failed upgrade the camera is checked again, while the user still reads of the failure.
    function announceFirmware() {
        firmwareUpdate.setShown(showsCamera && FWTask.isToBeAnnounced() && !upgradeWin.shown && !Views.welcoming)
    }

    onShowsCameraChanged: {
        if (caughtUp)
            return
        caughtUp = true
        announceProgram(AppUpgradeTask.importantUpdate && !AppUpgradeTask.ignoreImportantUpdate)
        announceFirmware()
    }

    // The guide may follow the question at once.
    Timer {
        id: announceSoon
        interval: 0
        onTriggered: feature.announceFirmware()
    }
    Connections {
        target: AppUpgradeTask

        function onImportantUpdateChanged() { feature.announceProgram(AppUpgradeTask.importantUpdate) }
        function onForceUpdateChanged() { feature.announceProgram(false) }
    }
    Connections {
        target: Zeruzezera.camera

        function onImportantUpdateChanged() { feature.announceFirmware() }
        function onDownloadFinished() {
            if (FWTask.importantUpdate)
                FWTask.upgradeFirmware()
        }
    }
    Connections {
        target: Views

        function onWelcomingChanged() { announceSoon.start() }
    }
    Connections {
        target: Zeruzezera

        function onCameraChanged() { firmwareUpdate.close() }
    }

    LazyPopup {
        id: programUpdate

        UpdateVersionInfoWin { isAppUpdate: true }
    }
    LazyPopup {
        id: firmwareUpdate

        UpdateVersionInfoWin {
            onOkClicked: upgradeWin.open()
        }
    }
    LazyPopup {
        id: upgradeWin
        name: "upgradeWin"

        FirmwareUpdateProgressPop {}
    }
}
