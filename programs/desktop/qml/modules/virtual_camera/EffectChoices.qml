import QtQuick
import KorViews 1.0
import Webcam 1.0

/// What a click on an effect's tile does, after all that may stand in its way: a missing virtual camera, a graphics
/// card without Vulkan, a mode of the camera that shows no person, privacy mode.
QtObject {
    id: choices

    /// The toolbar doesn't ask for Vulkan, and needs the main window for its questions.
    property bool inToolbar: false

    readonly property CameraKorva camera: Zeruzezera.camera
    readonly property bool blurShows: Previewer.isVirtual && VirtualZeruzezera.isBlurred
    readonly property bool noneShows: VirtualZeruzezera.useVirtualParam || !Previewer.isVirtual
                                      || !(VirtualZeruzezera.isBlurred || VirtualZeruzezera.isBackReplace
                                           || VirtualZeruzezera.pauseBlurred || VirtualZeruzezera.pauseBackRed)
    readonly property int standardBlur: 0
    readonly property int proBlur: 2

    /// The user has just started the virtual camera, and is told how to use it.
    signal firstUse()

    /// Offers the installation, and answers true, if the virtual camera isn't there.
    function showVirtualCameraMessageBox() {
        if (!VirtualCamInstall.supportVirtualCamera || VirtualCamInstall.hasVirtualCamera && !Settings.userUnInstallVcam)
            return false
        showMainWindow()
        Views.virtualCameraInstaller.open()
        return true
    }
    function showMainWindow() {
        if (inToolbar)
            Zeruzezera.ShowMainWindow()
    }
    function canRunEffects() {
        if (showVirtualCameraMessageBox())
            return false
        if (inToolbar || VirtualCamInstall.supportVulkan)
            return true
        Views.vulkanTip.open()
        return false
    }
    function modeForbidsEffects() {
        return VirtualZeruzezera.pauseBackRed || VirtualZeruzezera.pauseBlurred || camera.specSceneMode
    }
    function outsidePrivacy(usage, action) {
        if (camera.privacyModeChecked)
            showMainWindow()
        Views.exitprivacyMsg.guard(usage, action)
    }
    function showVirtualCamera() {
        if (Previewer.isVirtual)
            return
        Previewer.isVirtual = true
        if (Previewer.isVirtual)
            firstUse()
    }

    function chooseNone() {
        if (showVirtualCameraMessageBox())
            return
        if (!VirtualZeruzezera.useVirtualParam) {
            VirtualZeruzezera.useVirtualParam = true
            if (!inToolbar)
                camera.presetSceneCancelSelected()
        }
        if (!inToolbar)
            VirtualZeruzezera.isBackReplace = false
    }
    function chooseBlur() {
        if (canRunEffects())
            startBlur(standardBlur)
    }
    function chooseProBlur() {
        if (!canRunEffects())
            return
        if (BackgroundBlur.needBokehTest) {
            // A background stays on meanwhile: without it a running call would show the room.
            BackgroundBlur.showAmdBokehTost()
            BackgroundBlur.amdBokehTest()
        } else if (BackgroundBlur.bokehEnabled) {
            startBlur(proBlur)
        }
    }
    function startBlur(mode) {
        if (modeForbidsEffects()) {
            VirtualZeruzezera.noUseBlurTimeLine = true
            return
        }
        Views.exitprivacyMsg.blurMode = mode
        outsidePrivacy("backgroundblur", () => {
            // Setting the mode saves the choice, which the service reads when the preview starts it.
            VirtualZeruzezera.setEnableBlurred(true)
            VirtualZeruzezera.blurredMode = mode
            choices.showVirtualCamera()
        })
    }
    function chooseBackground(id, file) {
        if (!canRunEffects())
            return
        if (modeForbidsEffects()) {
            VirtualZeruzezera.noUseBackTimeLine = true
            return
        }
        outsidePrivacy("backgroundreplacement", () => {
            VirtualZeruzezera.backgroundReplace(true, id, file)
            choices.showVirtualCamera()
        })
    }
}
