import QtQuick
import KorUI 1.0
import Webcam 1.0
import "../../qqr"

/// The remote control's QR code, beside the toolbar.
CameraToolbarPopup {
    id: popup

    width: 276
    height: access.height * access.scale + 40

    RemoteAccess {
        id: access
        anchors.horizontalCenter: parent.horizontalCenter
        y: 20
        width: 224
        room: popup.room - 40
        active: popup.visible
        asksForCamera: false
        titleFont: Qt.font({ family: KorUI.fontFamily, pixelSize: 16, weight: Font.Bold })
    }
    Connections {
        target: RemoteControl

        function onWebControlChanged() { popup.hide() }
    }
}
