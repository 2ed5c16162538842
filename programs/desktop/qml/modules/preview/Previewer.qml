pragma ComponentBehavior: Bound

import QtQuick
import KorUI 1.0
import Webcam 1.0 as Webcam
import "../../custom"
import "../guide"

/// The frame round the preview area.
Rectangle {
    id: frame

    /// The entrance is over.
    property alias coldStartPlayed: area.coldStartPlayed
    readonly property bool framed: Webcam.Zeruzezera.camera !== null && coldStartPlayed

    /// Shows the text of a key over the picture. PreviewNotices explains the options.
    function notify(key, options) {
        area.notices.show(key, options)
    }
    function dismiss(key) {
        area.notices.dismiss(key)
    }
    function setDefaultPresetToast(set_default, name) {
        notify(set_default ? "set_default_%1_preset" : "unset_default_%1_preset", { value: name })
    }

    objectName: "Previewer"
    color: framed ? KorUI.bg01 : KorUI.bgUnconnected

    Connections {
        target: Webcam.Zeruzezera
        function onShowDragGuide() { dragGuide.open() }
        function onCameraChanged() { dragGuide.close() }
    }

    DefCamera {
        id: area
        anchors { fill: parent; leftMargin: frame.framed ? 32 : 0; rightMargin: frame.framed ? 32 : 0 }
    }
    LazyPopup {
        id: dragGuide
        anchors.fill: area
        secondary: false

        DragGuide {
            anchors.fill: parent
            onGotItClicked: dragGuide.close()
        }
    }
}
