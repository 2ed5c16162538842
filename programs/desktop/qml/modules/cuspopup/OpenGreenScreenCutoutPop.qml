import KorTS 1.0
import Webcam 1.0
import "../popup"

/// Asks whether there really is a green screen behind the user.
QuestionPop {
    titleStr: TS.korTr("chroma.cutout.open.title")
    description: TS.korTr("chroma.cutout.open.description")
    okText: TS.korTr("chroma.cutout.open.ok")
    cancelText: TS.korTr("chroma.cutout.open.cancel")
    onCancelClicked: QmlHelper.reportGreenScreenConfirmEvent(false)
    onConfirmed: {
        QmlHelper.reportGreenScreenConfirmEvent(true)
        VirtualZeruzezera.chromaKeyEnabled = true
    }
}
