import KorTS 1.0
import Webcam 1.0

/// The format menu's question before the camera restarts with portrait formats, or without them.
QuestionPop {
    titleStr: TS.korTr("use_portrait_resolution")
    description: TS.korTr(Zeruzezera.enableVerticalMode ? "right_compatibility_vertical_disenable_tip1"
                                                        : "right_compatibility_vertical_tip1")
    okText: TS.korTr("Confirm")
    onConfirmed: {
        Zeruzezera.camera.forcedVertical = false
        if (!Zeruzezera.enableVerticalMode)
            VirtualZeruzezera.saveCurrentFormatWithVertical()
        Zeruzezera.enableVerticalMode = !Zeruzezera.enableVerticalMode
        Zeruzezera.cameraRestart()
    }
}
