import QtQuick
import KorTS 1.0
import Webcam 1.0

/// Offers to record a call that has begun, or to stop recording one that has ended. It leaves the keyboard to the call.
MeetingMessage {
    id: reminder

    property bool callEnded: false

    atTop: true
    flags: Qt.Tool | Qt.FramelessWindowHint | Qt.WindowStaysOnTopHint | Qt.WindowDoesNotAcceptFocus
    titleStr: callEnded ? TS.korTr("airecording.call_ended") : TS.korTr("airecording.call_began")
    description: callEnded ? TS.korTr("airecording.call_ended_text") : TS.korTr("airecording.call_began_text")
    okText: callEnded ? TS.korTr("airecording.stop") : TS.korTr("start.airecord")
    cancelText: callEnded ? TS.korTr("airecording.keep_recording") : TS.korTr("airecording.not_now")
    onOkClicked: callEnded ? AiRecordingViewModel.stopRecording() : AiRecordingViewModel.startRecording(false, true)

    // An offer to record doesn't cover the call for long.
    Timer {
        interval: 60000
        running: reminder.visible && !reminder.callEnded
        onTriggered: reminder.hide()
    }
}
