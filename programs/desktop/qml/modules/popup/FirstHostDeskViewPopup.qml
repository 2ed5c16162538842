import KorTS 1.0
import Webcam 1.0
import "../camera"

/// Before its first desk view: a host camera has to be turned by hand.
QuestionPop {
    titleStr: TS.korTr("first_host_title")
    okText: TS.korTr("open")
    hostDevice: true
    animatedSource: "qrc:/image/images/popup/deskview_host.webp"
    closesWithCamera: false
    onConfirmed: {
        if (!Zeruzezera.camera)
            return
        Settings.setHostDeckViewPop(false)
        modes.toggleDeskView()
    }

    CameraModes { id: modes }
}
