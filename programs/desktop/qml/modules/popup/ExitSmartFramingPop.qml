import KorTS 1.0
import Webcam 1.0

/// The user wants to zoom while AI zoom does.
QuestionPop {
    titleStr: TS.korTr("exit_smart_framing_title")
    okText: TS.korTr("exit_smart_framing_agree")
    cancelText: TS.korTr("exit_smart_framing_disagree")
    closesWithCamera: false
    onConfirmed: if (Zeruzezera.camera) Zeruzezera.camera.aiZoomChecked = false
}
