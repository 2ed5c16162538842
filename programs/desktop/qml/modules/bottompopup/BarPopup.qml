import QtQuick
import QtQuick.Controls.Basic
import Webcam 1.0
import "../../custom"

/// A menu that opens above its button of the bottom bar. It belongs to the active camera, and closes with it.
CustomPopup {
    id: popup

    /// The room between it and its parent.
    property real gap: 4

    x: parent ? (parent.width - width) / 2 : 0
    y: -height - gap
    margins: 8
    padding: 8
    focus: true
    // A press on its button is left to the button, whose click closes it.
    closePolicy: Popup.CloseOnEscape | Popup.CloseOnPressOutsideParent

    Connections {
        target: Zeruzezera

        function onCameraChanged() { popup.close() }
    }
}
