import KorTS 1.0
import Webcam 1.0

/// The toolbar's offer to install the virtual camera.
ToolbarPopup {
    id: sheet

    width: message.implicitWidth
    height: message.height

    CustomMessageBoxComponent {
        id: message
        width: sheet.width
        titleVisible: true
        titleStr: TS.korTr("pop_virtual_installer")
        desciVisible: true
        description: TS.korTr("install_virtualcam_mac_restart_app_content2")
        okText: TS.korTr("pop_virtual_installer_confim")
        cancelText: TS.korTr("pop_virtual_installer_cancel")
        onCancelClicked: sheet.hide()
        onOkClicked: {
            VirtualCamInstall.installVcam()
            Zeruzezera.ShowMainWindow()
            sheet.hide()
        }
    }
}
