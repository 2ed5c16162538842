import QtQuick
import KorUI 1.0

/// The value beside the slider of a parameter.
ValueField {
    property real rightExtraMargin: 0
    property color defaultColor: "transparent"
    readonly property bool framed: hover || rightExtraMargin > 0

    implicitWidth: input.width + (unit === "" ? 8 : unitItem.width + 8) + rightExtraMargin
    implicitHeight: 26
    radius: 6
    color: framed ? KorUI.overlay01 : defaultColor
    border { width: framed ? 1 : 0; color: KorUI.border02 }

    // At the end of the line, where the field stands.
    unitItem.x: KorUI.rightToLeft ? input.x + input.contentWidth : width - unitItem.width - 4 - rightExtraMargin
    input.horizontalAlignment: KorUI.rightToLeft ? Text.AlignLeft : Text.AlignRight
    input.width: Math.max(42, Math.ceil(input.contentWidth) + 2)
    input.x: KorUI.rightToLeft ? 4 : width - input.width - rightExtraMargin - 4 - (unit === "" ? 0 : unitItem.width)
}
