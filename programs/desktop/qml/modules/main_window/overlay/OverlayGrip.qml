import QtQuick
import Webcam 1.0 as Webcam

/// A part of an overlay's frame that the mouse can drag.
MouseArea {
    /// The frame, whose parent is as large as the picture, and its overlay.
    required property Item target
    required property int targetId
    /// A Grip of OverlayEditor: what the drag does.
    required property int grip

    function inPicture(mouse) {
        return mapToItem(target.parent, mouse.x, mouse.y)
    }

    preventStealing: true
    onPressed: mouse => {
        Webcam.CursorShapeHelper.setSystemCursor(cursorShape)  // The pointer may outrun the grip.
        Webcam.OverlayEditor.press(targetId, grip, inPicture(mouse))
    }
    onPositionChanged: mouse => {
        if (pressed)
            Webcam.OverlayEditor.drag(inPicture(mouse))
    }
    onReleased: Webcam.OverlayEditor.release()
    onCanceled: Webcam.OverlayEditor.release()
    onPressedChanged: if (!pressed) Webcam.CursorShapeHelper.setNormalCursor()
    Component.onDestruction: if (pressed) Webcam.CursorShapeHelper.setNormalCursor()
}
