import QtQuick
import KorUI 1.0
import Webcam 1.0
import "../../qqr"

/// The remote control's QR code, beside the toolbar.
CameraToolbarPopup {
    id: popup

    width: 276
    height: access.height + 40

    RemoteAccess {
        id: access
        anchors.centerIn: parent
        width: 224
        active: popup.visible
        asksForCamera: false
        titleFont: Qt.font({ family: KorUI.fontFamily, pixelSize: 16, weight: Font.Bold })
    }
    Connections {
        target: RemoteControl

        function onWebControlChanged() { popup.hide() }
    }
}
