import KorTS 1.0
import KorViews 1.0
import Webcam 1.0

/// The question before a camera is reset to its factory settings.
QuestionPop {
    /// The camera's place in the list.
    property int index: -1

    titleStr: TS.korTr("pop_reset_factory")
    description: TS.korTr("reset_factory_loss")
    okText: TS.korTr("factory_reset_button")
    destroys: true
    onConfirmed: {
        if (Zeruzezera.camera)
            Zeruzezera.resetCameraSettings(index)
        Views.softwareSettings.close()
    }
}
