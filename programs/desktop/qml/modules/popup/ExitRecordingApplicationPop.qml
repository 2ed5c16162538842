import QtQml
import KorTS 1.0
import Webcam 1.0

/// Asks before the end of the program ends a recording.
QuestionPop {
    closesWithCamera: false
    titleStr: TS.korTr("exit_recording_title")
    description: TS.korTr("exit_recording_content")
    okText: TS.korTr("pop_quit")
    onConfirmed: {
        Previewer.stopRecording(PreviewRecordEnums.FinishRecordReason.AppClosed)
        Qt.exit(0)
    }
}
