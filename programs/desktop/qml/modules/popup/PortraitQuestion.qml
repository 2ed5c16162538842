import KorTS 1.0
import Webcam 1.0

/// Asks before the camera restarts with portrait formats, or without them.
QuestionPop {
    /// The user is switching them on.
    property bool verticalEnabled: true

    readonly property CameraKorva camera: Zeruzezera.camera
    readonly property bool portraitAlone: camera?.usePortraitResolutionText ?? false

    titleStr: TS.korTr(verticalEnabled
                       ? (portraitAlone ? "enable_portrait_auto_restart_sure"
                                        : "enable_portrait_high_frame_rate_auto_restart_sure")
                       : (portraitAlone ? "disenable_portrait_auto_restart_sure"
                                        : "disenable_portrait_high_frame_rate_auto_restart_sure"))
    description: TS.korTr(verticalEnabled
                          ? (portraitAlone ? "right_compatibility_vertical_tip1"
                                           : "right_compatibility_vertical_tip")
                          : (portraitAlone ? "right_compatibility_vertical_disenable_tip1"
                                           : "right_compatibility_vertical_disenable_tip"))
}
