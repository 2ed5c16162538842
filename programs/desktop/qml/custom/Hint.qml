pragma ComponentBehavior: Bound

import QtQuick
import KorUI 1.0

/// Gives its parent a tooltip, also while the parent is disabled. The tooltip is made when the pointer comes.
Item {
    id: hint

    /// Without a text there is no tooltip.
    property string text
    property int delay: KorUI.durationToolTipDelay
    readonly property alias hovered: pointer.hovered

    anchors.fill: parent

    HoverHandler { id: pointer }
    Instantiator {
        active: pointer.hovered && hint.text !== "" && hint.Window.window !== null
        delegate: CustomToolTip {
            parent: hint
            text: hint.text
            delay: hint.delay
            Component.onCompleted: open()
        }
    }
}
