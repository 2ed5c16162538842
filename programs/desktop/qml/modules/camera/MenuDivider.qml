import QtQuick
import KorUI 1.0

/// The line between two groups of a menu.
Item {
    width: parent.width
    height: 13

    Rectangle {
        anchors.centerIn: parent
        width: parent.width - 16
        height: 1
        color: KorUI.border01
    }
}
