pragma ComponentBehavior: Bound

import QtQuick
import KorTS 1.0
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

    /// Shows a translated text over the picture, for 5 s or for so many milliseconds; with 0 until it is dismissed.
    function notify(text, milliseconds) {
        area.notices.show(text, milliseconds)
    }
    function dismiss(text) {
        area.notices.dismiss(text)
    }
    function setDefaultPresetToast(set_default, name) {
        notify(TS.korTr(set_default ? "set_default_%1_preset" : "unset_default_%1_preset").arg(name))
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
