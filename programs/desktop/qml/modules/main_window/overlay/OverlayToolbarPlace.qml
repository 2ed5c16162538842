import QtQuick
import Webcam 1.0 as Webcam

/// Holds a toolbar beside the selected overlay, inside its parent.
Loader {
    /// The picture's top left corner in the parent.
    required property point picture

    readonly property point place: Webcam.OverlayEditor.placeToolbar(Qt.size(width, height),
                                                                     Webcam.OverlayEditor.selectionExtent,
                                                                     Qt.rect(-picture.x, -picture.y, parent.width, parent.height))

    x: Math.round(picture.x + place.x)
    y: Math.round(picture.y + place.y)
}
