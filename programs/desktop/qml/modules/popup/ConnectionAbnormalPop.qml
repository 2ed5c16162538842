import KorTS 1.0
import Webcam 1.0

/// A camera doesn't answer.
NoticePop {
    titleStr: TS.korTr(Zeruzezera.cameraForbidden ? "camera_forbidden" : "connect_disconnected")
    onOkClicked: Zeruzezera.cameraInitFailed = false
}
