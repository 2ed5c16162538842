import "../camera"

/// The correction of the desk view, over its button.
BarPopup {
    id: popup

    width: 280
    topPadding: 4
    bottomPadding: 12
    leftPadding: 16
    rightPadding: 16

    contentItem: DeskViewCorrection {
        onEnded: popup.close()
    }
}
