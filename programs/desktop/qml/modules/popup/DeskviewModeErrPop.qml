import KorTS 1.0
import Webcam 1.0

/// The camera can't look down at the desk; the picture shows how it has to stand.
NoticePop {
    titleStr: TS.korTr("pop_enterdeskview_error")
    imageVisible: true
    imageSource: Zeruzezera.camera?.pictures.noDeskView ?? ""
}
