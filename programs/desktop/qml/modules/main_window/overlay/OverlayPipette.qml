import KorIcon 1.0
import KorTS 1.0
import Webcam 1.0 as Webcam

/// Lets the user pick the selected text's colour from the preview.
OverlayToolbarButton {
    text: TS.korTr("text_overlay_pick_color")
    glyph: KorIcon.iconAColorpicker
    onClicked: {
        Webcam.VirtualZeruzezera.colorPickPurpose = Webcam.VirtualZeruzezera.Overlay
        Webcam.VirtualZeruzezera.enableManualColorPicking = true
    }
}
