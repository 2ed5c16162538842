import KorTS 1.0
import Webcam 1.0
import "../popup"

/// Asks before the active camera becomes a disk, on which the user finds its logs.
QuestionPop {
    /// The active camera is asked to become a disk.
    signal diskAsked()

    titleStr: TS.korTr("moreset_getcamlog_tit")
    onConfirmed: {
        diskAsked()
        Zeruzezera.camera.enterReadOnlyStorageMode()
    }
}
