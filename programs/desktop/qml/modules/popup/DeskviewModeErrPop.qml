import KorTS 1.0
import Webcam 1.0

/// The camera can't look down at the desk; the picture shows how it has to stand.
NoticePop {
    readonly property CameraKorva camera: Zeruzezera.camera
    readonly property string body: (camera?.isHostCamera ? "host" : "ptz") + (camera?.isVzt3 ? "3" : "")
                                   + (camera?.whiteVer ? "_white" : "")

    titleStr: TS.korTr("pop_enterdeskview_error")
    imageVisible: true
    imageSource: `qrc:/image/images/popup/deskview_fail/deskview_fail_${body}.png`
}
