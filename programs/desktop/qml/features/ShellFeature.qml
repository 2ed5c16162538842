pragma ComponentBehavior: Bound

import QtQuick
import QtQuick.Window
import KorTS 1.0
import KorUI 1.0
import SystemTrayIcon 1.0
import KorViews 1.0
import Webcam 1.0
import "../custom"
import "../def"
import "../modules/guide" as Guide
import "../modules/main_window"
import "../modules/popup"
import "../modules/preference"

/// The tray, the preferences, the questions of the first start, and the ways out of the main window.
Item {
    id: shell

    required property TopBarWin topWin
    /// The entrance of the first camera is over.
    required property bool coldStartPlayed

    /// The beginner guide is over, and the user is to find the controls of the view open.
    signal guideEnded()
    /// No beginner guide is due any more, so other hints may show.
    signal guideOver()
    /// The tray's entry for a meeting's recording was chosen.
    signal meetingRequested()

    /// As openToolbar(), but a window on the full screen leaves it first.
    function requestToolbar() {
        if (Window.visibility !== Window.FullScreen) {
            openToolbar()
            return
        }
        Window.window.showNormal()
        delayToolBarTimer.start()
    }

    function openToolbar() {
        if (Previewer.recordingOn)
            exitRecordingToolbar.openInFront()
        else
            Zeruzezera.ShowToolbar()
    }

    function chooseCamera(index, usage) {
        if (Previewer.recordingOn && index !== Zeruzezera.cameraIdx && index < Zeruzezera.cameraSize)
            exitRecordingCamera.openInFront({ chosen: index, usageFuc: usage })
        else
            Zeruzezera.cameraIdx = index
    }

    function offerGuide() {
        if (Views.upgradeWin.shown || Settings.enableReportSettings
                || Zeruzezera.mainWindowState === Zeruzezera.Away || VirtualZeruzezera.inCall)
            return
        BeginnerGuide.isDueFor(Zeruzezera.camera) ? beginnerGuide.open() : guideOver()
    }

    onColdStartPlayedChanged: {
        if (!coldStartPlayed)
            return
        if (Settings.enableReportSettings)
            collectUserData.open()
        else
            guideTimer.start()
        if (Zeruzezera.camera && Zeruzezera.showSystemPermissions)
            systemPermissions.open()
    }

    Timer {
        id: delayToolBarTimer
        interval: 1000
        onTriggered: shell.openToolbar()
    }

    // By then the bottom bar and the right panel, at which the guide points, are out. It would cover an open pop-up.
    Timer {
        id: guideTimer
        objectName: "guideTimer"
        interval: 1000
        onTriggered: Zeruzezera.hasSecondaryPopup ? guideTimer.restart() : shell.offerGuide()
    }

    SystemTrayIcon {
        objectName: "tray"
        visible: true
        offersMeeting: Zeruzezera.camera !== null
        recording: Previewer.recordingOn
        recordingMeeting: AiRecordingViewModel.meetingOn
        onStopRecordingToggled: Previewer.stopRecording(PreviewRecordEnums.FinishRecordReason.MainWindowClicked)
        onAiRecordingToggled: shell.meetingRequested()
        onShowSettingsChanged: softwareSettings.openInFront()
        onShowMainWindowChanged: Zeruzezera.bringMainWindow()
        onShowToolbarChanged: if (!TrackForbiddenAreaSurface.enterSettingPage) shell.requestToolbar()
        onQuitAppToggled: {
            if (Views.smartWhite.shown)
                Views.smartWhite.item.leave()
            exitRecordingMain.openInFront()
        }
        onDoubleClicked: {
            console.log("cur preview state:", Previewer.state)
            Zeruzezera.StartShowUITimer()
        }
    }

    Connections {
        target: Zeruzezera
        function onMainWindowStateChanged() {
            if (Zeruzezera.mainWindowState === Zeruzezera.Away)
                beginnerGuide.close()
        }
        function onShowSystemPermissionsChanged() { systemPermissions.open() }
        function onToolbarRequested() { shell.requestToolbar() }
        function onCameraRequested(index, usage) { shell.chooseCamera(index, usage) }
        // Its answer would mean another camera, or none.
        function onCameraListChanged() { exitRecordingCamera.close() }
        function onCameraChanged() {
            beginnerGuide.close()
            if (Zeruzezera.camera && shell.coldStartPlayed)
                guideTimer.restart()
        }
    }

    Connections {
        target: VirtualZeruzezera
        // The guide would have covered the window that the user needs in his call.
        function onInCallChanged() {
            if (!VirtualZeruzezera.inCall && shell.coldStartPlayed)
                guideTimer.restart()
        }
    }

    Connections {
        target: shell.topWin
        function onShowToolbar() { shell.requestToolbar() }
        function onMenuClicked() { menu.setShown(!menu.shown) }
    }

    LazyPopup {
        id: menu
        parent: shell.topWin.menuButton
        secondary: false
        onShownChanged: shell.topWin.menuShown = shown

        DefSoftwareSettingList {
            x: (KorUI.rightToLeft ? 0 : menu.width) - width / 2
            y: menu.height + 8
            focus: true
            updateFound: AppUpgradeTask.state === AppUpgradeTask.FoundNew
            onPreferClicked: {
                close()
                softwareSettings.open()
            }
            onHelpClicked: {
                close()
                Website.isSetUp ? QmlHelper.openHelp(Zeruzezera.camera) : help.open()
            }
            onDevelopClicked: {
                close()
                developSettings.open()
            }
        }
    }
    LazyPopup {
        id: help
        HelpPop {}
    }
    LazyPopup {
        id: developSettings
        secondary: false
        source: Qt.resolvedUrl("../modules/develop/DevelopSettings.qml")
    }
    LazyPopup {
        id: softwareSettings

        /// The one that the user saw last.
        property string page: "Convention.qml"

        function openVideoSettings() {
            open()
            item.openVideoSettings()
        }
        function openAudioSetting() {
            open()
            item.openAudioSetting()
        }
        function openAudioDirectionSetting() {
            open()
            item.openAudioDirectionSetting()
        }
        function openAiRecordSettings() {
            open()
            item.openAiRecordSettings()
        }

        name: "softwareSettings"

        MoreSettings {
            Component.onCompleted: showPage(softwareSettings.page, "")
            Component.onDestruction: softwareSettings.page = page
        }
    }
    LazyPopup {
        id: exitRecordingMain
        name: "exitRecordingMain"

        ExitRecordingApplicationPop {
            onConfirmed: shell.Window.window.hide()
        }
    }
    LazyPopup {
        id: exitRecordingToolbar

        ExitRecordingToolbarPop {
            onConfirmed: {
                Previewer.stopRecording(PreviewRecordEnums.FinishRecordReason.SwitchToolbar)
                Zeruzezera.ShowToolbar()
            }
        }
    }
    LazyPopup {
        id: exitRecordingCamera

        QuestionPop {
            property int chosen

            objectName: "exitRecordingCamera"
            titleStr: TS.korTr("recording_camera_end_sure_switch")
            okText: TS.korTr("Confirm")
            onConfirmed: Zeruzezera.cameraIdx = chosen
        }
    }
    LazyPopup {
        id: collectUserData

        CollectUserDataPop {
            onAnswered: shell.offerGuide()
        }
    }
    LazyPopup {
        id: beginnerGuide
        name: "beginnerGuide"
        onShownChanged: Zeruzezera.hasBeginnerGuidePopup = shown

        Guide.BeginnerGuide {
            onEnded: {
                shell.topWin.startbeginFQA = true
                shell.guideEnded()
                shell.guideOver()
            }
        }
    }
    LazyPopup {
        id: systemPermissions

        SystemPermissions {}
    }
}
