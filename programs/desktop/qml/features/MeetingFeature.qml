pragma ComponentBehavior: Bound

import QtQuick
import QtQuick.Templates as T
import QtQuick.Window
import KorTS 1.0
import KorViews 1.0
import Webcam 1.0
import "../custom"
import "../modules/bottom"
import "../modules/meeting"
import "../modules/popup"

/// The windows and messages of meetings, and the signals that open them.
Item {
    id: feature

    required property BottomControl bottomControl
    readonly property Window mainWindow: Window.window as Window
    readonly property bool popupOpen: T.Overlay.overlay?.visible ?? false
    property bool guideWaits: false

    function start() {
        if (AudioZeruzezera.audioDeviceValid)
            return AiRecordingViewModel.startRecording()
        Zeruzezera.bringMainWindow()
        Views.notify("toast_audio_device_is_initing")
    }

    function startFromTray() {
        const starts = !AiRecordingViewModel.meetingOn && AudioZeruzezera.audioDeviceValid
        recorder.startOrShow()
        if (starts)
            AiRecordingViewModel.reportUserClickMenuStartRecordingEvent()
    }

    /// Points at the meeting's button, once. It waits until no menu or other pop-up is open.
    function offerFeatureGuide() {
        const due = Settings.showFeatureGuide && Zeruzezera.camera && !featureGuide.shown
        guideWaits = due && popupOpen
        if (!due || guideWaits)
            return
        bottomControl.setAiRecordPosition()
        featureGuide.open()
    }

    function closeAll(popups) {
        popups.forEach(popup => popup.close())
    }

    function tell(title, text) {
        notice.open({ titleKey: title, textKey: text })
    }

    onPopupOpenChanged: if (guideWaits) Qt.callLater(offerFeatureGuide)  // qmllint disable type

    Connections {
        target: AiRecordingViewModel

        function onStartMeetingThroughRemind() {
            feature.closeAll([reminder, mutedStart, saved, notice, featureGuide])
            recorder.startOrShow()
        }
        function onCurrentStateChanged() {
            if (!AiRecordingViewModel.meetingOn)
                feature.closeAll([recorder, reminder, discard])
        }

        function onAiRecordingNeedReadPrivacyAgreement() {
            agreement.openInFront()
        }
        function onMicRightNotOpened(reason) {
            noMicrophoneRight.openInFront({ reason })
        }
        function onShowPrivacyModePopoup() {
            Views.exitprivacyMsg.guard("ai_recording", () => AiRecordingViewModel.retryStart())
        }
        function onMicrophoneMutedBeforeRecording() { mutedStart.open() }
        function onDiskSpaceNotEnoughBeforeRecording() { feature.tell("airecording.disk_full", "airecording.disk_full_before") }
        function onRecordingFailed(reason) { feature.tell("airecording.failed", reason) }

        function onRecordingSaved(folder) {
            if (Settings.showClickViewRecording)
                saved.open({ folder, checkboxChecked: false })
        }
        function onNetworkUnavailableOnRecordingStop() { feature.tell("airecording.no_network", "airecording.no_network_text") }
        function onRecordingReachedMaxDuration() { feature.tell("airecording.too_long", "airecording.too_long_text") }
        function onDiskSpaceNotEnoughDuringRecording() { feature.tell("airecording.disk_full", "airecording.disk_full_during") }

        function onRemindStartMeeting() { reminder.open({ callEnded: false }) }
        function onRemindStopMeeting() { reminder.open({ callEnded: true }) }
    }
    Connections {
        target: Zeruzezera

        function onCameraChanged() {
            if (Zeruzezera.camera)
                return
            featureGuide.close()
            // The buttons that bring the recorder's window back have gone with the camera.
            if (AiRecordingViewModel.meetingOn)
                recorder.startOrShow()
        }
    }

    // Windows of their own.

    component Floating: LazyPopup { secondary: false }
    component Message: MeetingMessage { mainWindow: feature.mainWindow }

    Floating {
        id: recorder

        /// Where the user left it in the last meeting.
        property point place: Qt.point(-1, -1)

        /// What the meeting's button does, in the bottom bar and in the toolbar.
        function startOrShow() {
            if (!AiRecordingViewModel.meetingOn)
                return feature.start()
            made().setPosition()
            item.showNormal()
            item.raise()
        }

        name: "aiRecorderPopup"
        kept: AiRecordingViewModel.meetingOn

        AiRecorderPopup {
            x: recorder.place.x
            y: recorder.place.y
            mainWindow: feature.mainWindow
            Component.onDestruction: recorder.place = Qt.point(x, y)
            onDiscardClicked: discard.open()
        }
    }
    Floating {
        name: "aiSummaryList"

        AiSummaryListPopup { mainWindow: feature.mainWindow }
    }
    Floating {
        id: reminder

        RemindMeetingPopup { mainWindow: feature.mainWindow }
    }
    Floating {
        id: mutedStart

        Message {
            titleStr: TS.korTr("airecording.muted")
            description: TS.korTr("airecording.muted_text")
            okText: TS.korTr("airecording.unmute_and_record")
            cancelText: TS.korTr("airecording.record_muted")
            onOkClicked: {
                feature.bottomControl.unmuteMicrophone()
                AiRecordingViewModel.retryStart(true)
            }
            onCancelClicked: AiRecordingViewModel.retryStart(true)
        }
    }
    Floating {
        id: discard

        Message {
            titleStr: TS.korTr("airecording.discard_title")
            description: TS.korTr("airecording.discard_text")
            okText: TS.korTr("airecording.discard")
            cancelText: TS.korTr("airecording.keep_recording")
            destroys: true
            onOkClicked: AiRecordingViewModel.cancelRecording()
        }
    }
    Floating {
        id: saved

        Message {
            property string folder

            titleStr: TS.korTr("airecording.saved")
            description: TS.korTr("airecording.saved_text")
            okText: TS.korTr("airecording.open_folder")
            cancelText: TS.korTr("window_close")
            checkboxStr: TS.korTr("airecording.dont_show_again")
            onCheckboxCheckedChanged: Settings.showClickViewRecording = !checkboxChecked
            onOkClicked: Previewer.showFolder(folder)
        }
    }
    Floating {
        name: "remindOpenAutoSummaryPopup"

        Message {
            titleStr: TS.korTr("airecording.auto_summary")
            description: TS.korTr("airecording.auto_summary_text")
            okText: TS.korTr("pop_confirm")
            cancelText: TS.korTr("airecording.not_now")
            onOkClicked: Settings.enableAutoSummary = true
        }
    }
    Floating {
        id: notice
        oneByOne: true

        Message {
            property string titleKey
            property string textKey

            titleStr: TS.korTr(titleKey)
            description: TS.korTr(textKey)
        }
    }

    // Pop-ups of the main window.

    LazyMessageBox {
        id: agreement
        titleKey: "airecording.agreement"
        textKey: "airecording.agreement_text"
        actionKey: "start.airecord"
        onConfirmed: {
            Settings.showPrivacyAgreementPrompt = false
            AiRecordingViewModel.retryStart()
        }
    }
    LazyPopup {
        id: noMicrophoneRight

        RecordingErrPop {}
    }
    Floating {
        id: featureGuide

        CustomTipCards {
            /// The place that QmlHelper tells lies this far left of the button, and above it.
            readonly property int lead: 24
            readonly property var button: QmlHelper.aiRecordPosition

            objectName: "meetingFeatureGuide"
            x: button.x + lead + (button.width - width) / 2
            y: feature.height - feature.bottomControl.parent.height - height + 8
            modal: false
            title: TS.korTr("airecording.new_feature")
            description: TS.korTr("airecording.new_feature_description")
            imageSource: "qrc:/image/images/popup/login/login_guide.png"
            arrowVisible: false
            arrow1Visible: true
            onClosed: if (Zeruzezera.camera) Settings.showFeatureGuide = false
        }
    }
}
