import QtQml
import KorViews 1.0
import Webcam 1.0 as Webcam

/// What the controls for pan, tilt and zoom ask of the camera, behind the questions that may have to come first.
/// Directions are as the user sees the picture: x to the right, y upwards.
QtObject {
    readonly property Webcam.CameraKorva camera: Webcam.Zeruzezera.camera
    /// The user is holding the control.
    property bool held: false
    /// Another camera became the active one during the hold, whose rest isn't meant for that one.
    property bool interrupted: false

    onCameraChanged: interrupted = held
    onHeldChanged: interrupted = false

    function step(x, y) {
        guarded(() => Webcam.PtzZeruzezera.addPanTilt(pan(x), tilt(y)))
    }

    /// Turns until the speeds are 0 again. What is repeated after a question is only a step: nobody would stop it.
    function turn(x, y) {
        if (x === 0 && y === 0)
            Webcam.PtzZeruzezera.movePanTilt(0, 0)
        else if (camera?.privacyModeChecked)
            step(x, y)
        else
            guarded(() => Webcam.PtzZeruzezera.movePanTilt(pan(x), tilt(y)))
    }

    function zoomIn() {
        zoomGuarded(() => Webcam.PtzZeruzezera.addZoom(0.1))
    }
    function zoomOut() {
        zoomGuarded(() => Webcam.PtzZeruzezera.reduceZoom(0.1))
    }
    function zoomTo(factor) {
        zoomGuarded(() => Webcam.PtzZeruzezera.zoom = factor)
    }

    function returnHome() {
        Views.exitprivacyMsg.guard("PTZReturn", () => Webcam.PtzZeruzezera.resetPTZ())
    }

    function pan(x) {
        return camera?.mirrorChecked ? -x : x
    }
    function tilt(y) {
        return camera?.verticallyMirrorChecked ? -y : y
    }

    /// The first time, the user also learns that the picture itself can be dragged.
    function guarded(action) {
        const inMainWindow = Webcam.Zeruzezera.mainWindowState === Webcam.Zeruzezera.Shown
        if (inMainWindow && !camera?.privacyModeChecked && Webcam.Settings.enableDragGuide())
            Webcam.Zeruzezera.showDragGuideToUser()
        Views.exitprivacyMsg.guard("PTZ_Clicked", action)
    }

    function zoomGuarded(action) {
        unlessAiZoom(() => guarded(action))
    }

    /// While AI zoom works, the user is asked to end it, and the action is dropped.
    function unlessAiZoom(action) {
        if (!(camera?.aiZoomChecked && (camera.autoTrackingMode || camera.autoFramingMode)))
            return action()
        Views.exitSmartFramingPop.openInFront()
    }
}
