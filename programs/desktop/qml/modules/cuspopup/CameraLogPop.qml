import KorTS 1.0
import Webcam 1.0
import "../popup"

/// Asks before the active camera becomes a disk, on which the user finds its logs.
QuestionPop {
    titleStr: TS.korTr("moreset_getcamlog_tit")
    onConfirmed: Zeruzezera.camera?.enterReadOnlyStorageMode()
}
