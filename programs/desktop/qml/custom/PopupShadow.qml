import QtQuick
import Qt5Compat.GraphicalEffects

/// The shadow under everything that floats; a layer effect of its background.
DropShadow {
    verticalOffset: 4
    radius: 16
    samples: 33
    color: Qt.alpha("black", 0.16)
    transparentBorder: true
    cached: true  // Else it would be blurred anew with each picture of the preview.
}
