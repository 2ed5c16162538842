pragma ComponentBehavior: Bound

import QtQuick
import KorUI 1.0

/// A line of text in the colour of its control's state; cut off, it can show itself whole in a tooltip.
Text {
    id: label

    property bool hovered: false
    property bool pressed: false
    property color colorNormal: KorUI.text01
    property color colorHover: KorUI.text01
    property color colorPress: KorUI.text01
    property color colorDisable: KorUI.text01
    property bool truncatedToolTipEnabled: false
    property string truncatedToolTipText: text
    property int truncatedToolTipDelay: KorUI.durationToolTipDelay

    color: KorUI.stateColor(label, colorNormal, colorHover, colorPress, colorDisable)
    font { family: KorUI.fontFamily; pixelSize: 12; weight: KorUI.getFontWeight(400) }
    horizontalAlignment: Text.AlignHCenter
    verticalAlignment: Text.AlignVCenter
    elide: Text.ElideRight
    textFormat: Text.PlainText  // It may be a name that somebody gave.

    Behavior on color {
        ColorAnimation { duration: KorUI.durationAnimationFast }
    }

    HoverHandler {
        id: pointer
        enabled: label.truncatedToolTipEnabled
    }
    // Made on demand: the interface holds hundreds of texts.
    Instantiator {
        active: pointer.enabled && pointer.hovered && label.truncated && label.Window.window !== null
        delegate: CustomToolTip {
            parent: label
            text: label.truncatedToolTipText
            delay: label.truncatedToolTipDelay
            Component.onCompleted: open()
        }
    }
}
