pragma ComponentBehavior: Bound

import QtQuick
import QtQuick.Controls.Basic
import QtQuick.Templates as T
import KorUI 1.0

/// A rounded sheet that floats over the window.
Popup {
    id: popup

    property color backgroundColor: KorUI.bg03
    property color borderColor: KorUI.border01
    property int borderWidth: 1
    property real cusRadius: 12
    property bool shadowEnabled: true
    property real shadowHorizontalOffset: 0
    property real shadowVerticalOffset: 4
    property real shadowRadius: 16
    property int shadowSamples: 33
    property color shadowColor: Qt.alpha("black", 0.16)
    /// On this item a click still does what it is for: it leads to the next menu, or goes on with what the menu is about.
    property Item stillClickable: null

    padding: 0
    margins: 0  // Moves it into the window. Else Qt shortens it at the edge, and it seems to fit there.
    // A click beside a menu closes it and does nothing else. One that opens by itself sets `dim` to false, so that it takes
    // no click from what the user is about.
    dim: modal || closePolicy !== Popup.NoAutoClose
    T.Overlay.modeless: MouseArea {
        id: surroundings
        acceptedButtons: Qt.AllButtons
        onPressed: press => {
            const hits = item => item?.contains(surroundings.mapToItem(item, press.x, press.y))
            if (hits(popup.background))  // On a heading, or on what is greyed out.
                return
            press.accepted = !hits(popup.stillClickable)
            if (press.accepted)
                popup.close()
        }
    }

    background: Rectangle {
        color: popup.backgroundColor
        radius: popup.cusRadius
        border { width: popup.borderWidth; color: popup.borderColor }
        layer.enabled: popup.shadowEnabled && GraphicsInfo.api !== GraphicsInfo.Software  // That draws no effects.
        layer.effect: PopupShadow {
            horizontalOffset: popup.shadowHorizontalOffset
            verticalOffset: popup.shadowVerticalOffset
            radius: popup.shadowRadius
            samples: popup.shadowSamples
            color: popup.shadowColor
        }
    }
    T.Overlay.modal: Rectangle {
        color: KorUI.mask02  // The window's own shape rounds its corners.
    }
}
