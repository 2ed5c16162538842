import QtQuick
import Qt5Compat.GraphicalEffects

/// Rounds the corners of a picture; its layer effect. A fill that lets light through makes the picture fade.
OpacityMask {
    id: mask

    property real corner: 10
    property color fill: "black"

    maskSource: Rectangle {
        width: mask.width
        height: mask.height
        radius: mask.corner
        color: mask.fill
    }
}
