pragma ComponentBehavior: Bound

import QtQuick
import KorTS 1.0
import KorUI 1.0
import KorViews 1.0
import Webcam 1.0 as Webcam
import "../custom"
import "../def"
import "../modules/cuspopup"
import "../modules/popup"
import "../modules/virtual_camera"

/// The pop-ups and notices of the virtual camera, and the signals that bring them.
Item {
    id: feature

    readonly property string otherUser: Webcam.VirtualCamInstall.otherUser

    function tellAboutMode(what) {
        if (effects.modeInKeys !== "")
            Views.notify(`toast_${effects.modeInKeys}_${what}`)
    }
    /// An effect may rest from the start, just before the views have its camera.
    function tellAboutPause(what) {
        Qt.callLater(() => feature.tellAboutMode(what)) // qmllint disable type
    }

    function tellAboutSetup(key, kind) {
        Views.notify(key, { kind, milliseconds: 3000, subject: "virtual camera setup" })
    }

    onOtherUserChanged: {
        if (otherUser)
            Views.notify(Webcam.VirtualCamInstall.whyUnseen, { milliseconds: 0, subject: "virtual camera setup" })
    }

    EffectChoices { id: effects }

    Connections {
        target: Webcam.Zeruzezera

        function onCameraChanged() {
            if (Webcam.Zeruzezera.camera)
                return
            switchPopup.close()
            firstUseNotice.close()
        }
    }
    Connections {
        target: Webcam.VirtualZeruzezera

        function onNoticeBlurredTimeLine() { feature.tellAboutPause("use_blur") }
        function onNoticeBackgroudTimeLine() { feature.tellAboutPause("use_back") }
        function onNoUseBlurTimeLineChanged() { feature.tellAboutMode("exit_blur") }
        function onNoUseBackTimeLineChanged() { feature.tellAboutMode("exit_back") }
        function onAddBackGroundTemplateFailedToast(err) {
            const reason = {
                1: "add_backgroud_template_failed_res",
                2: "add_backgroud_template_failed_filesize",
                4: "background_count_exceed"
            }[err] ?? "add_backgroud_template_format_unsupport_video"
            Views.notify(reason, { milliseconds: 3000 })
        }
        function onBackgroundFileMissing() { Views.notify("background_file_missing", { milliseconds: 3000 }) }
        function onSettingsLost() { settingsLost.open() }
        function onSettingsNotSaved() { settingsNotSaved.open() }
    }
    Connections {
        target: Webcam.ColorPicker

        function onKeyColorNotFound() { Views.notify("chroma.auto.color.none", { milliseconds: 5000 }) }
    }
    Connections {
        target: Webcam.BackgroundBlur

        function onShowAmdBokehTost() { Views.notify("check_computer_config_desc", { kind: "hint", milliseconds: 0 }) }
        function onBokehTestResultChanged() {
            Views.dismiss("check_computer_config_desc")
            if (!Webcam.BackgroundBlur.bokehEnabled)
                benchmarkResult.open()
            else if (effects.blurShows)
                effects.startBlur(effects.proBlur)
        }
        function onBokehEnabledChanged() {
            const proBlurOn = Webcam.VirtualZeruzezera.isBlurred && Webcam.VirtualZeruzezera.blurredMode === effects.proBlur
            if (proBlurOn && Webcam.Previewer.is4k && !Webcam.BackgroundBlur.support4KBokeh)
                Views.notify("deadline_use_4K")
        }
    }
    Connections {
        target: Webcam.VirtualCamInstall

        function onSupportVirtualCameraChanged() { switchPopup.close() }
        function onWhyUnseenChanged() {
            if (!Webcam.VirtualCamInstall.whyUnseen)
                Views.dismiss("virtual camera setup")
        }
        function onVirtualCameraInstallStatus() {
            if (Webcam.VirtualCamInstall.whyUnseen)
                Views.explainVirtualCamera()
            else
                feature.tellAboutSetup("virtualcamera_install_ok", "success")
        }
        function onVirtualCameraUnInstallStatus() { feature.tellAboutSetup("virtualcamera_uninstall_ok", "success") }
        function onVirtualCameraInstallFailed() { feature.tellAboutSetup("virtualcamera_install_failed", "failure") }
        function onVirtualCameraUnInstallFailed() { feature.tellAboutSetup("virtualcamera_uninstall_failed", "failure") }
        function onSystemExtensionMessage(enable, title, des) {
            restart.made().setSystemExtensionText(enable, title, des)
            restart.open()
        }
    }

    LazyPopup {
        id: switchPopup
        name: "virtualCameraPop"

        DefVirCamPop {
            x: KorUI.mirroredX(feature.width - width - 8, width, feature.width)
            y: 129
        }
    }
    LazyPopup {
        id: firstUseNotice
        name: "firstBackVirtualPop"
        FirstBacngroundVirPop {}
    }
    LazyPopup {
        name: "virtualCameraInstaller"
        VirtualCameraInstallerPop {}
    }
    LazyPopup {
        name: "vulkanTip"
        VulkanNoSupportPop {}
    }
    LazyPopup {
        name: "openGreenScreenCutoutPop"
        OpenGreenScreenCutoutPop {}
    }
    LazyPopup {
        name: "deleteBackground"

        DeleteQuestion {
            property int backgroundId

            description: TS.korTr("delete_background_keeps_file")
            onConfirmed: Webcam.VirtualZeruzezera.removeCustomReplace(backgroundId)
        }
    }
    LazyPopup {
        id: benchmarkResult
        BokehTestPop {}
    }
    LazyMessageBox { id: settingsLost; titleKey: "settings_lost"; textKey: "settings_lost_text" }
    LazyMessageBox { id: settingsNotSaved; titleKey: "settings_not_saved"; textKey: "settings_not_saved_text" }
    LazyPopup {
        id: restart
        SystemExtenPop {}
    }
}
