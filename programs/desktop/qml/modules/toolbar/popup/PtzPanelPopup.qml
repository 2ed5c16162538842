import QtQuick
import Webcam 1.0 as Webcam
import "../../controls"

/// The direction pad beside the toolbar. Hiding it stops the gimbal.
CameraToolbarPopup {
    id: popup

    width: 128
    height: 128
    radius: 64
    hidesWhenLeft: true

    DirectionPad {
        anchors.centerIn: parent
        visible: popup.visible
        enabled: Webcam.PtzZeruzezera.enablePanTilt
    }
}
