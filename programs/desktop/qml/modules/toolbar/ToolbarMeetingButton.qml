import QtQuick
import KorIcon 1.0
import KorTS 1.0
import KorUI 1.0
import KorViews 1.0
import Webcam 1.0

/// Starts a meeting's recording, or brings its window back.
CustomButton {
    id: button

    readonly property bool recording: AiRecordingViewModel.meetingOn && !AiRecordingViewModel.paused
    readonly property bool usable: AiRecordingViewModel.meetingOn || AudioZeruzezera.audioDeviceValid
    readonly property string title: AiRecordingViewModel.meetingOn ? TS.korTr("airecording.started")
                                    : usable ? TS.korTr("start.airecord") : TS.korTr("toast_audio_device_is_initing")

    /// The pointer has come, with this tooltip; the text is empty when it leaves.
    signal hint(string text)

    objectName: "toolbarMeeting"
    imgtext: recording ? "" : AiRecordingViewModel.paused ? KorIcon.iconAiRecordPause : KorIcon.iconRecordingai
    iconDefColor: !usable ? KorUI.text05 : AiRecordingViewModel.paused ? KorUI.text04 : KorUI.text01
    bgHoverColor: usable && !recording ? KorUI.overlayHover : "transparent"
    Accessible.name: title
    onMouseEntered: hint(title)
    onMouseExited: hint("")
    onMouseClicked: if (usable) Views.aiRecorderPopup.startOrShow()

    AnimatedImage {
        anchors.centerIn: parent
        width: 32
        height: 32
        source: button.recording && button.Window.visibility !== Window.Hidden ? "qrc:/image/images/recording.webp" : ""
        cache: false
    }
}
