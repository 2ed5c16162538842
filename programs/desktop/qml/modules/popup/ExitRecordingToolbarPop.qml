import KorTS 1.0
import "../../def"

/// Asks before the switch to the toolbar ends a recording.
DefMessageBox {
    titleVisible: true
    titleStr: TS.korTr("recording_toolbar_end_sure_ switch")
    okText: TS.korTr("Confirm")
    onOkClicked: close()
    onCancelClicked: close()
}
