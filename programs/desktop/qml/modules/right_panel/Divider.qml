import QtQuick
import KorUI 1.0

/// A fine line across its parent.
Rectangle {
    width: parent.width
    height: 1
    color: KorUI.border01
}
