import QtQuick
import KorUI 1.0
import "../../../custom"

/// A button of the overlays' toolbars. It is `lit` while what it stands for is switched on.
IconButton {
    id: button

    radius: 6
    opacity: enabled ? 1 : 0.6
    Accessible.checked: lit

    Rectangle {
        anchors.fill: parent
        z: -2
        visible: button.lit
        radius: button.radius
        color: KorUI.brandTransparent
    }
}
