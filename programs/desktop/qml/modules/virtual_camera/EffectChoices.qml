import QtQuick
import KorViews 1.0
import Webcam 1.0

/// What a click on an effect's tile does, after all that may stand in its way: a missing virtual camera, a graphics
/// card without Vulkan, a mode of the camera that shows no person, privacy mode.
QtObject {
    id: choices

    /// The toolbar doesn't ask for Vulkan.
    property bool inToolbar: false

    readonly property CameraKorva camera: Zeruzezera.camera
    readonly property bool blurShows: Previewer.effectsSeen && VirtualZeruzezera.isBlurred
    readonly property bool noneShows: VirtualZeruzezera.useVirtualParam || !Previewer.effectsSeen
                                      || !(VirtualZeruzezera.isBlurred || VirtualZeruzezera.isBackReplace
                                           || VirtualZeruzezera.pauseBlurred || VirtualZeruzezera.pauseBackRed)
    /// Part of the keys "toast_MODE_WHAT", which tell about effects that the camera's mode rules out.
    readonly property string modeInKeys: !camera ? "" : camera.whiteBoardMode ? "whireboard"
                                       : camera.overheadShotMode ? "fupai" : camera.deskViewMode ? "smartfupai"
                                       : camera.smartWhiteMode ? "smartwhiteboard" : ""
    readonly property int standardBlur: 0
    readonly property int proBlur: 2

    /// Offers the installation, and answers true, if the virtual camera isn't there.
    function showVirtualCameraMessageBox() {
        if (!VirtualCamInstall.supportVirtualCamera || VirtualCamInstall.lookForDevice() && !Settings.userUnInstallVcam)
            return false
        Views.virtualCameraInstaller.openInFront()
        return true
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
    function showVirtualCamera() {
        const before = Previewer.isVirtual
        Previewer.isVirtual = true  // Also in a call, with which the preview shows it only until the end.
        if (!before && Previewer.isVirtual)
            Views.explainVirtualCamera({ inToolbar })
    }

    function chooseNone() {
        if (showVirtualCameraMessageBox())
            return
        const hidden = !VirtualZeruzezera.useVirtualParam
        VirtualZeruzezera.useVirtualParam = true  // Also where nothing hides the room: from now on he has chosen that.
        if (hidden && !inToolbar)
            camera.presetSceneCancelSelected(true)
    }
    function chooseBlur() {
        if (canRunEffects())
            startBlur(standardBlur)
    }
    function chooseProBlur() {
        if (!canRunEffects())
            return
        if (BackgroundBlur.needBokehTest) {
            startBlur(standardBlur) // Until the test is done.
            BackgroundBlur.showAmdBokehTost()
            BackgroundBlur.amdBokehTest()
        } else if (BackgroundBlur.bokehEnabled) {
            startBlur(proBlur)
        }
    }
    function deleteBackground(id, file) {
        Views.deleteBackground.openInFront({ backgroundId: id, name: file.slice(file.lastIndexOf("/") + 1) })
    }
    function startBlur(mode) {
        if (modeForbidsEffects()) {
            VirtualZeruzezera.noUseBlurTimeLine = true
            return
        }
        Views.exitprivacyMsg.guard("backgroundblur", () => {
            VirtualZeruzezera.blurredMode = mode // Also switches the blur on.
            choices.showVirtualCamera()
        }, { blurMode: mode })
    }
    function chooseBackground(id, file) {
        if (!canRunEffects())
            return
        if (modeForbidsEffects()) {
            VirtualZeruzezera.noUseBackTimeLine = true
            return
        }
        Views.exitprivacyMsg.guard("backgroundreplacement", () => {
            if (VirtualZeruzezera.backgroundReplace(true, id, file))
                choices.showVirtualCamera()
        })
    }
}
