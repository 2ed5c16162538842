import "../../camera"

/// The menu of the toolbar's whiteboard button.
CameraToolbarPopup {
    id: popup

    signal selectWhiteBoardMode()

    width: kinds.popupWidth
    height: Math.max(48, kinds.height + 16)

    WhiteboardKinds {
        id: kinds
        x: 8
        y: 8
        width: popup.width - 16
        onSelectWhiteBoardMode: popup.selectWhiteBoardMode()
        onChosen: popup.hide()
    }
}
