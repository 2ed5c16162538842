import KorTS 1.0
import Webcam 1.0
import "../popup"

/// The offer to let phones through the firewall, for which the system may ask for a password.
QuestionPop {
    closesWithCamera: false
    titleStr: TS.korTr("pop_firewall_title")
    description: TS.korTr("pop_firewall_descr")
    okText: TS.korTr("pop_firewall_allow_it")
    cancelText: TS.korTr("pop_firewall_cancel_it")
    onConfirmed: RemoteControl.letPhonesIn()
}
