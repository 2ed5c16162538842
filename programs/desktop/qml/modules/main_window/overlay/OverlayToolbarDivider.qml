import QtQuick
import KorUI 1.0

/// Stands between two groups of a toolbar's buttons.
Item {
    implicitWidth: 7
    implicitHeight: KorUI.heightStandardBtn

    Rectangle {
        anchors.centerIn: parent
        width: 1
        height: 16
        color: KorUI.border02
    }
}
