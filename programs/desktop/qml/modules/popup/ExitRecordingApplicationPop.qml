import QtQml
import KorTS 1.0
import Webcam 1.0
import "../../def"

/// Asks before the end of the program ends a recording.
DefMessageBox {
    titleVisible: true
    titleStr: TS.korTr("exit_recording_title")
    desciVisible: true
    description: TS.korTr("exit_recording_content")
    okText: TS.korTr("pop_quit")
    onOkClicked: {
        close()
        Previewer.stopRecording(PreviewRecordEnums.FinishRecordReason.AppClosed)
        Qt.exit(0)
    }
    onCancelClicked: close()
}
