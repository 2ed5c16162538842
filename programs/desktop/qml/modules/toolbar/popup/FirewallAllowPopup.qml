import KorTS 1.0
import Webcam 1.0

/// The toolbar's offer to let phones through the firewall, for which the system may ask for a password.
ToolbarPopup {
    id: sheet

    width: message.implicitWidth
    height: message.height

    CustomMessageBoxComponent {
        id: message
        width: sheet.width
        titleVisible: true
        titleStr: TS.korTr("pop_firewall_title")
        desciVisible: true
        description: TS.korTr("pop_firewall_descr")
        okText: TS.korTr("pop_firewall_allow_it")
        cancelText: TS.korTr("pop_firewall_cancel_it")
        onCancelClicked: sheet.hide()
        onOkClicked: RemoteControl.letPhonesIn()
    }
}
