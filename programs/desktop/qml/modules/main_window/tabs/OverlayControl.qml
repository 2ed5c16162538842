import QtQuick
import KorTS 1.0
import KorViews 1.0
import Webcam 1.0 as Webcam
import "../../../custom"
import "../../right_panel"
import "../../virtual_camera"
import "../overlay"

/// The right panel's section of texts, pictures and videos over the picture. The first model has none.
PanelSection {
    id: section

    /// The right panel's area that scrolls.
    required property Flickable scroller

    function switchOn() {
        if (effects.showVirtualCameraMessageBox())
            return
        if (!Webcam.Previewer.isVirtual)
            Views.explainVirtualCamera()
        Webcam.OverlayZeruzezera.setEnabled(true)
    }

    objectName: "overlaySection"
    title: TS.korTr("overlay_control_title")
    visible: (Webcam.Zeruzezera.camera?.can(Webcam.Capability.VirtualCamera) ?? false)
             && Webcam.VirtualCamInstall.supportVirtualCamera
    unavailableBecause: Webcam.OverlayViewModel.overlayAvailable ? "" : TS.korTr("overlay_control_unsupported_4k_tooltip")

    accessory: CustomSwitch {
        objectName: "overlaySwitch"
        enabled: Webcam.OverlayViewModel.overlayAvailable
        opacity: enabled ? 1 : 0.38
        checked: Webcam.OverlayViewModel.enabled
        Accessible.name: section.title
        onToggled: {
            checked ? section.switchOn() : Webcam.OverlayZeruzezera.setEnabled(false)
            checked = Qt.binding(() => Webcam.OverlayViewModel.enabled)
        }
    }
    // A Loader makes it, which rules out bound components.
    content: OverlayAssets {
        scroller: section.scroller  // qmllint disable unqualified
    }

    EffectChoices { id: effects }
}
