import "../camera"

/// The correction of the desk view, over its button. It opens with the mode.
BarPopup {
    id: popup

    dim: false
    width: 280
    topPadding: 4
    bottomPadding: 12
    leftPadding: 16
    rightPadding: 16

    contentItem: DeskViewCorrection {
        onEnded: popup.close()
    }
}
