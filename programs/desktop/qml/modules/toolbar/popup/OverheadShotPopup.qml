import "../../camera"

/// The correction of the desk view, beside the toolbar.
CameraToolbarPopup {
    id: popup

    width: 280
    height: correction.height + 16

    DeskViewCorrection {
        id: correction
        x: 16
        y: 4
        width: popup.width - 32
        onEnded: popup.hide()
    }
}
