import QtQuick
import Webcam 1.0 as Webcam

/// As large as the picture: a frame for each overlay.
Item {
    clip: true

    // While an overlay is selected, the mouse neither turns nor zooms the camera.
    MouseArea {
        anchors.fill: parent
        visible: Webcam.OverlayViewModel.selectedId >= 0
        onClicked: Webcam.OverlayZeruzezera.selectOverlay(-1)
        onWheel: wheel => wheel.accepted = true
    }
    Repeater {
        model: Webcam.OverlayZeruzezera.sortedItemModel

        OverlayFrame {}
    }
}
