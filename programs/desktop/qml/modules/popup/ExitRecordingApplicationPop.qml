import QtQml
import KorTS 1.0
import Webcam 1.0

/// Asks before the end of the program ends a recording, of video or of a meeting, or loses changes to scripts.
QuestionPop {
    id: question

    /// As QmlHelper.appExitRecordingConfirmType() tells it; 0 is a video, and 4 scripts alone.
    property int exitRecordingType: 0
    readonly property string lostScripts: TS.korTr("teleprompter_unsaved_content")

    /// A recording may end by itself while the user still thinks.
    function followRecordings() {
        exitRecordingType = QmlHelper.appExitRecordingConfirmType()
        if (!QmlHelper.appExitNeedsRecordingConfirm())
            takeBack()
    }

    closesWithCamera: false
    titleStr: {
        if (exitRecordingType === 4)
            return TS.korTr("teleprompter_unsaved_title")
        return exitRecordingType === 0 ? TS.korTr("exit_recording_title") : TS.korTr("airecording.exit_title")
    }
    description: {
        if (exitRecordingType === 4)
            return lostScripts
        const recorded = TS.korTr("exit_recording_content")
        return TeleprompterViewModel.unsaved ? recorded + " " + TS.korTr("teleprompter_unsaved_title") + ". " + lostScripts : recorded
    }
    okText: TS.korTr("quit_app")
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
