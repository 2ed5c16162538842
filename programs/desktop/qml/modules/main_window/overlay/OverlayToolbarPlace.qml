import QtQuick
import Webcam 1.0 as Webcam

/// Holds a toolbar beside the selected overlay, inside its parent. A toolbar that is in use stays there, while its
/// buttons make the overlay grow or turn.
Loader {
    id: holder

    /// The picture's top left corner in the parent.
    required property point picture

    readonly property point place: Webcam.OverlayEditor.placeToolbar(Qt.size(width, height),
                                                                     Webcam.OverlayEditor.selectionExtent,
                                                                     Qt.rect(-picture.x, -picture.y, parent.width, parent.height))

    readonly property bool follows: !(visible && (item as OverlayToolbar)?.inUse)

    Binding on x {
        when: holder.follows
        value: Math.round(holder.picture.x + holder.place.x)
        restoreMode: Binding.RestoreNone
    }
    Binding on y {
        when: holder.follows
        value: Math.round(holder.picture.y + holder.place.y)
        restoreMode: Binding.RestoreNone
    }
}
