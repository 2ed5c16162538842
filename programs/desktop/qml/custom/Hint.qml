pragma ComponentBehavior: Bound

import QtQuick
import KorUI 1.0

/// Gives its parent a tooltip, also while the parent is disabled. The tooltip is made when the pointer comes. A press
/// sends it away until the pointer comes again, so that it doesn't cover what the press has opened.
Item {
    id: hint

    /// Without a text there is no tooltip.
    property string text
    property int delay: KorUI.durationToolTipDelay
    /// It opens under the parent, not above.
    property bool below: false
    readonly property alias hovered: pointer.hovered

    property bool dismissed: false

    anchors.fill: parent

    HoverHandler {
        id: pointer
        onHoveredChanged: hint.dismissed = false
    }
    PointHandler { onActiveChanged: hint.dismissed = true }
    Instantiator {
        active: pointer.hovered && !hint.dismissed && hint.text !== "" && hint.Window.window !== null
        delegate: CustomToolTip {
            parent: hint
            y: hint.below ? hint.height + 6 : -implicitHeight - yOffset
            text: hint.text
            delay: hint.delay
            Component.onCompleted: open()
        }
    }
}
