import QtQuick
import QtQuick.Controls.Basic
import KorUI 1.0
import "../../../custom"

/// The menu of a toolbar's button, which is its parent: below it, or above it where the preview area ends too soon.
CustomPopup {
    id: menu

    /// The toolbar that the button is on.
    property OverlayToolbar toolbar

    readonly property Item holder: toolbar?.holder ?? null
    /// The button's top in the preview area.
    readonly property real buttonY: visible && holder ? holder.y + parent.mapToItem(toolbar, 0, 0).y : 0
    readonly property bool fitsBelow: buttonY + parent.height + 2 + height <= (holder?.parent?.height ?? 0)

    function toggle() {
        visible = !visible
    }

    x: parent ? KorUI.mirroredX(0, width, parent.width) : 0
    y: fitsBelow ? parent.height + 2 : Math.max(-height - 2, -buttonY)
    padding: 4
    cusRadius: 8
    borderColor: KorUI.border02  // It lies on the toolbar, which has the same colour.
    focus: true
    stillClickable: holder?.parent ?? null  // The preview, with the toolbar.
    closePolicy: Popup.CloseOnEscape | Popup.CloseOnPressOutsideParent
    onAboutToShow: if (toolbar) toolbar.menu = menu

    Connections {
        target: menu.toolbar

        function onVisibleChanged() { menu.close() }
    }
}
