import QtQml
import KorTS 1.0
import Webcam 1.0

/// Asks before the end of the program ends a recording, of video or of a meeting.
QuestionPop {
    id: question

    /// As QmlHelper.appExitRecordingConfirmType() tells it; 0 is a video.
    property int exitRecordingType: 0

    /// A recording may end by itself while the user still thinks.
    function followRecordings() {
        exitRecordingType = QmlHelper.appExitRecordingConfirmType()
        if (!QmlHelper.appExitNeedsRecordingConfirm())
            close()
    }

    closesWithCamera: false
    titleStr: exitRecordingType === 0 ? TS.korTr("exit_recording_title") : TS.korTr("airecording.exit_title")
    description: TS.korTr("exit_recording_content")
    okText: TS.korTr("pop_quit")
    onAboutToShow: followRecordings()
    onConfirmed: {
        Previewer.stopRecording(PreviewRecordEnums.FinishRecordReason.AppClosed)
        AiRecordingViewModel.reportExitAppWhileRecordingEvent()
        AiRecordingViewModel.stopRecording(true)
        Qt.exit(0)
    }

    Connections {
        target: Previewer
        function onRecorderStateChanged() { question.followRecordings() }
    }
    Connections {
        target: AiRecordingViewModel
        function onCurrentStateChanged() { question.followRecordings() }
    }
}
