import KorTS 1.0
import "../../def"

/// A message box that only tells something, and closes on its one button.
DefMessageBox {
    titleVisible: titleStr !== ""
    desciVisible: description !== ""
    cancelVisible: false
    okText: TS.korTr("Got it")
    onOkClicked: close()
}
