import KorTS 1.0
import Webcam 1.0 as Webcam

/// Turns the selected overlay degree by degree.
OverlayStepper {
    objectName: "rotationInput"
    implicitWidth: 54
    text: TS.korTr("overlay_rotation")
    value: Webcam.OverlayEditor.selectedRotation
    from: -180
    to: 180
    unit: "\u00B0"
    holdDelay: 300
    onStepped: wanted => Webcam.OverlayEditor.applyRotation(wanted)
}
