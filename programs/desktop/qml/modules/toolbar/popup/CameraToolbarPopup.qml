import QtQuick
import Webcam 1.0

/// A pop-up of the toolbar that belongs to the active camera, and hides with it.
ToolbarPopup {
    id: popup

    Shortcut {
        sequence: "Escape"
        onActivated: popup.hide()
    }
    Connections {
        target: Zeruzezera

        function onCameraChanged() { popup.hide() }
    }
}
