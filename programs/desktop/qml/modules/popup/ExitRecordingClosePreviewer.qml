import KorTS 1.0
import Webcam 1.0

/// The user turns the preview off while it is recorded.
QuestionPop {
    titleStr: TS.korTr("recording_stop_tip_because_close_previewer")
    okText: TS.korTr("pop_confim")
    onConfirmed: {
        Previewer.stopRecording(PreviewRecordEnums.FinishRecordReason.SwitchToolbar)
        Previewer.closePreviewByUser()
    }
}
