import "../camera"

/// The menu of the whiteboard button.
BarPopup {
    id: popup

    signal selectWhiteBoardMode()

    width: kinds.popupWidth

    contentItem: WhiteboardKinds {
        id: kinds
        onSelectWhiteBoardMode: popup.selectWhiteBoardMode()
        onChosen: popup.close()
    }
}
