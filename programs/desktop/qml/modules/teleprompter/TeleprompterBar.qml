import QtQuick
import KorUI 1.0

/// The ground of a bar along the upper or the lower edge of the player's panel, with the panel's corners there.
Rectangle {
    id: bar

    property bool atTop: true

    x: 1
    y: atTop ? 1 : parent.height - height - 1
    width: parent.width - 2
    height: 68
    radius: 20
    color: KorUI.bg02

    Rectangle {
        y: bar.atTop ? bar.height - height : 0
        width: bar.width
        height: bar.radius
        color: bar.color
    }
}
