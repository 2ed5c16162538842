import QtQuick
import Webcam 1.0
import "../../controls"

/// For a camera without a gimbal: the part of its picture that it shows, to be dragged. It stays while the pointer is
/// in it.
CameraToolbarPopup {
    id: popup

    readonly property bool held: pointer.hovered || map.dragging

    width: map.width + 16
    height: map.height + 16
    onHeldChanged: {
        if (!held)
            hide()
    }

    Item {
        anchors.fill: parent

        HoverHandler { id: pointer }
        HostViewMap {
            id: map
            anchors.centerIn: parent
            width: Previewer.isVerticalResolution ? 90 : 224
            height: Previewer.isVerticalResolution ? 160 : 126
        }
    }
}
