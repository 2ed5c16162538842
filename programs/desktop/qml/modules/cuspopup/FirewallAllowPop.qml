import KorTS 1.0
import Webcam 1.0
import "../popup"

/// The offer to start again as administrator, so that the firewall lets a phone in.
QuestionPop {
    closesWithCamera: false
    titleStr: TS.korTr("pop_firewall_title")
    description: TS.korTr("pop_firewall_descr")
    okText: TS.korTr("pop_firewall_allow_it")
    cancelText: TS.korTr("pop_firewall_cancel_it")
    onConfirmed: Zeruzezera.restartAppWithAdmin()
}
