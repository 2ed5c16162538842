import KorTS 1.0
import Webcam 1.0

/// The camera can't look down at the desk; the picture shows how it has to stand.
NoticePop {
    readonly property string body: (Zeruzezera.camera?.isVzt3 ? "3" : "") + (Zeruzezera.camera?.whiteVer ? "_white" : "")

    titleStr: TS.korTr("pop_enterdeskview_error")
    imageVisible: true
    imageSource: `qrc:/image/images/popup/deskview_fail/deskview_fail_ptz${body}.png`
}
