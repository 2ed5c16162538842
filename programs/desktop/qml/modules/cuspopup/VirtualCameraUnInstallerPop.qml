import KorTS 1.0
import Webcam 1.0
import "../popup"

/// Asks before the virtual camera is removed. The emphasised button is the one that keeps it.
QuestionPop {
    closesWithCamera: false
    titleStr: TS.korTr("pop_virtual_uninstaller_title")
    description: TS.korTr("pop_virtual_uninstaller_desc2")
    okText: TS.korTr("pop_virtual_uninstaller_cancel")
    cancelText: TS.korTr("pop_virtual_uninstaller_confim")
    onCancelClicked: VirtualCamInstall.unInstallVcam()
}
