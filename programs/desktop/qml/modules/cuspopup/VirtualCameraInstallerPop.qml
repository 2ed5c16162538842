import KorTS 1.0
import KorViews 1.0
import Webcam 1.0
import "../popup"

/// Offers to install the virtual camera, or tells that the active camera can't feed it.
QuestionPop {
    readonly property bool supported: VirtualCamInstall.supportVirtualCamera

    closesWithCamera: false
    titleStr: TS.korTr(supported ? "pop_virtual_installer" : "pop_virtual_version_lower")
    description: TS.korTr(supported ? "install_virtualcam_mac_restart_app_content2" : "virtual_version_lower_content")
    okVisible: supported
    okText: TS.korTr("pop_virtual_installer_confim")
    cancelText: TS.korTr(supported ? "pop_virtual_installer_cancel" : "pop_got_it")
    onConfirmed: {
        Views.softwareSettings.close()
        VirtualCamInstall.installVcam()
    }
}
