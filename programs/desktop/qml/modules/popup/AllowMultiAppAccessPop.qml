import KorTS 1.0
import Webcam 1.0

/// Why the format can't be chosen while several programs share the camera.
NoticePop {
    description: TS.korTr("allow_multi_app_access_tip_%1").arg(Zeruzezera.camera?.friendlyName ?? "Korvel Camera")
}
