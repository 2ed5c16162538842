import QtQuick
import Webcam 1.0
import "../../custom"

/// A menu that opens above its button of the bottom bar. It belongs to the active camera, and closes with it.
CustomPopup {
    id: popup

    /// The room between it and its parent.
    property real gap: 4
    /// In a bar that is drawn smaller, its place is scaled, but not its size.
    readonly property real scaling: visible && parent ? parent.mapToItem(null, 0, 1).y - parent.mapToItem(null, 0, 0).y : 1

    x: parent ? (parent.width - width / scaling) / 2 : 0
    y: -height / scaling - gap
    margins: 8
    padding: 8
    focus: true

    Connections {
        target: Zeruzezera

        function onCameraChanged() { popup.close() }
    }
}
