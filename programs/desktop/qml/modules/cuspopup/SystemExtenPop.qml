import KorTS 1.0
import Webcam 1.0
import "../popup"

/// Offers the restart that the virtual camera needs.
QuestionPop {
    /// Restarting the program is enough; otherwise it is the computer.
    property bool appRestart: true
    property string titleKey: "install_virtualcam_mac_restart_app"
    property string descriptionKey: "install_virtualcam_mac_restart_app_content2"

    function setSystemExtensionText(restartApp, title, text) {
        appRestart = restartApp
        titleKey = title
        descriptionKey = text
    }

    z: 10000
    closesWithCamera: false
    titleStr: TS.korTr(titleKey)
    description: TS.korTr(descriptionKey)
    okText: TS.korTr("button_restart_now")
    cancelText: TS.korTr("button_later")
    onConfirmed: appRestart ? QmlHelper.restartApp() : QmlHelper.restartRoot()
}
