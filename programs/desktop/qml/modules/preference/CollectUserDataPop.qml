import KorTS 1.0
import Webcam 1.0
import "../../def"

/// Asks whether the program may send usage data.
DefMessageBox {
    signal answered()

    function answer(allow) {
        Settings.enableReportData = allow
        Settings.enableReportSettings = false
        QmlHelper.reportWhetherAllowDataCollectionEvent(false, allow)
        if (allow)
            QmlHelper.reportShowAboutCollectionWinEvent(false)
        close()
        answered()
    }

    titleVisible: true
    titleStr: TS.korTr("title_improve_user_experience")
    desciVisible: true
    description: TS.korTr("content_improve_user_experience")
    okText: TS.korTr("button_agree")
    cancelText: TS.korTr("button_disagree")
    onOkClicked: answer(true)
    onCancelClicked: answer(false)
}
