import QtQuick
import QtQuick.Window
import Webcam 1.0
import "../../custom"

/// Makes a ToolbarPopup when it is first needed, and holds it at its button: above the bar where the screen has room
/// for it, else below. Where it doesn't fit there either, the bar gives way to what the user has clicked for.
LazyPopup {
    id: place

    required property Toolbar toolbar
    /// The pop-up is centred on this item of the bar.
    property Item button
    /// It lies over the button instead, so that the pointer is in it at once.
    property bool coversButton: false
    readonly property int gap: 6

    function toggle() {
        shown ? close() : showAlone()
    }

    /// Opens it in place of any other pop-up of the bar.
    function showAlone() {
        toolbar.hideAllPopup()
        toolbar.hideAllTooltip()
        toolbar.lastPopup = place
        showAtButton()
    }

    function showAtButton() {
        // A button may still report the pointer when its click has hidden the bar.
        if (!place.Window.window.visible)
            return
        made()
        follow()
        open()
    }

    function follow() {
        const bar = place.Window.window
        if (!item || !button || !bar)
            return
        const room = Zeruzezera.screenAvailableGeometryForWindow(bar)
        const within = (value, least, most) => Math.round(Math.max(least, Math.min(value, most)))
        item.room = Math.min(560, room.height - bar.height - gap)
        const middle = button.mapToGlobal(button.width / 2, button.height / 2)
        item.arrowOnTopHalf = !coversButton && bar.y - item.height - gap < room.top
        const top = coversButton ? middle.y - item.height / 2
                  : item.arrowOnTopHalf ? bar.y + bar.height + gap : bar.y - item.height - gap
        const y = within(top, room.top, room.bottom - item.height)
        const displaced = Math.round(top) - y
        item.y = y
        // The pointer that rests on a covered button must not lie on an arrow of the pad, so that moves diagonally.
        item.x = within(middle.x - item.width / 2 - (coversButton ? displaced : 0), room.left, room.right - item.width)
        if (!coversButton)
            bar.y = Math.max(room.top, bar.y - displaced)
    }

    secondary: false

    data: [
        Connections {
            target: place.item
            function onWidthChanged() { place.follow() }
            function onHeightChanged() { place.follow() }
        },
        Connections {
            target: place.toolbar
            function onHideAllPopup() { place.close() }
        }
    ]
}
