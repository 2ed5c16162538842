import "../../camera"

/// The gestures, beside the toolbar.
CameraToolbarPopup {
    id: popup

    width: 276
    height: 140

    GestureOptions {
        anchors.centerIn: parent
        width: popup.width - 40
        forToolbar: true
    }
}
