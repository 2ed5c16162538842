import QtQuick
import KorUI 1.0

/// One glyph of KorIcon, as large as the item is when it is made.
Text {
    id: glyph

    property bool hovered: false
    property bool pressed: false
    property color colorNormal: KorUI.text01
    property color colorHover: colorNormal
    property color colorPress: colorNormal
    property color colorDisable: KorUI.text04

    color: KorUI.stateColor(glyph, colorNormal, colorHover, colorPress, colorDisable)
    font.family: KorUI.iconFont
    horizontalAlignment: Text.AlignHCenter
    verticalAlignment: Text.AlignVCenter

    Component.onCompleted: {
        const size = Math.min(width, height)
        if (size > 0)
            font.pixelSize = size
    }
}
