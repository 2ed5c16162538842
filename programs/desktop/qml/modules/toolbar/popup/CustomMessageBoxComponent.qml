import QtQuick
import KorUI 1.0
import "../../../def"

/// A question or a notice as the content of a ToolbarPopup.
MessageBoxBody {
    height: implicitHeight + 24

    Rectangle {
        anchors.fill: parent
        z: -1
        radius: 12
        color: KorUI.bg03
    }
}
