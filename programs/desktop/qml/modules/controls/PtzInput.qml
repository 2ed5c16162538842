import QtQuick
import Webcam 1.0 as Webcam

/// Lies over the live picture: the wheel zooms, and a drag takes the picture along by turning the gimbal.
MouseArea {
    id: input

    readonly property bool turning: pressed && enabled && !actions.interrupted && Webcam.PtzZeruzezera.enablePanTilt
                                    && (actions.camera?.supportPTZDrag ?? false)
    property point sampled
    property real wheelTurned: 0

    /// A movement that is nearly level or nearly upright counts as quite so.
    function straightened(along, across) {
        return Math.abs(along) < Math.abs(across) * Math.tan(15 * Math.PI / 180) ? 0 : along
    }

    function sample() {
        const right = mouseX - sampled.x
        const down = mouseY - sampled.y
        sampled = Qt.point(mouseX, mouseY)
        Webcam.PtzZeruzezera.dragMovePanTilt(-straightened(right, down) * 50 / width,
                                             actions.tilt(straightened(down, right)) * 50 / height)
    }

    function zoom(closer) {
        if (Webcam.PtzZeruzezera.enableZoom)
            closer ? Webcam.PtzZeruzezera.addZoom(0.1) : Webcam.PtzZeruzezera.reduceZoom(0.1)
    }

    enabled: actions.camera?.privacyModeChecked === false && !Webcam.Zeruzezera.hasSecondaryPopup
    cursorShape: turning ? Qt.ClosedHandCursor : Qt.ArrowCursor
    onPressed: mouse => sampled = Qt.point(mouse.x, mouse.y)
    onTurningChanged: if (!turning) Webcam.PtzZeruzezera.dragDropTransition()
    onWheel: wheel => {
        wheelTurned += wheel.angleDelta.y
        if (Math.abs(wheelTurned) < 120)
            return
        actions.unlessAiZoom(() => zoom(wheelTurned > 0))
        wheelTurned = 0
    }

    PtzActions {
        id: actions
        held: input.pressed
    }
    Timer {
        interval: 50
        repeat: true
        running: input.turning
        onTriggered: input.sample()
    }
}
