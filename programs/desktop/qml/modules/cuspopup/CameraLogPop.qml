import KorTS 1.0
import Webcam 1.0
import "../popup"

/// Asks before the active camera becomes a disk, on which the user finds its logs.
QuestionPop {
    /// The camera was asked to become the disk with this name.
    signal diskAsked(string disk)

    titleStr: TS.korTr("moreset_getcamlog_tit")
    onConfirmed: {
        diskAsked(Zeruzezera.camera.casingName)
        Zeruzezera.camera.enterReadOnlyStorageMode()
    }
}
