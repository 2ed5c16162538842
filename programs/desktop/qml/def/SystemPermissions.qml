import KorTS 1.0
import Webcam 1.0

DefMessageBox {
    titleStr: TS.korTr("preview_enabled_permission")
    titleVisible: true
    okText: TS.korTr("install_virtualcam_mac_pref_button")
    cancelText: TS.korTr("pop_virtual_installer_cancel")
    onOkClicked: {
        Zeruzezera.openMacSystemPrivacyPanel()
        close()
    }
    onCancelClicked: close()
}
