import QtQml
import KorTS 1.0
import Webcam 1.0

/// Asks before the end of the program ends a recording, of video or of a meeting.
QuestionPop {
    /// As QmlHelper.appExitRecordingConfirmType() tells it; 0 is a video.
    property int exitRecordingType: 0

    closesWithCamera: false
    titleStr: exitRecordingType === 0 ? TS.korTr("exit_recording_title") : TS.korTr("airecording.exit_title")
    description: TS.korTr("exit_recording_content")
    okText: TS.korTr("pop_quit")
    onAboutToShow: exitRecordingType = QmlHelper.appExitRecordingConfirmType()
    onConfirmed: {
        Previewer.stopRecording(PreviewRecordEnums.FinishRecordReason.AppClosed)
        AiRecordingViewModel.reportExitAppWhileRecordingEvent()
        AiRecordingViewModel.stopRecording(true)
        Qt.exit(0)
    }
}
