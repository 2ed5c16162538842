import QtQuick
import Webcam 1.0

/// A pop-up of the toolbar that belongs to the active camera, and hides with it.
ToolbarPopup {
    id: popup

    Connections {
        target: Zeruzezera

        function onCameraChanged() { popup.hide() }
    }
}
