import QtQuick
import KorIcon 1.0
import Webcam 1.0
import "../../controls"

/// For a camera without a gimbal: the part of its picture that it shows, to be dragged.
CameraToolbarPopup {
    width: map.width + 16
    height: map.height + 16
    hidesWhenLeft: true

    HostViewMap {
        id: map
        glyph: KorIcon.iconPin
        anchors.centerIn: parent
        width: Previewer.isVerticalResolution ? 90 : 224
        height: Previewer.isVerticalResolution ? 160 : 126
    }
}
