import "../../camera"

/// The menu of the toolbar's tracking button.
CameraToolbarPopup {
    id: popup

    signal selectAiTrackMode()

    width: 248
    height: Math.max(48, options.height + 16)

    TrackingOptions {
        id: options
        x: 8
        y: 8
        width: popup.width - 16
        offersKinds: !host
        onSelectAiTrackMode: popup.selectAiTrackMode()
        onChosen: popup.hide()
    }
}
