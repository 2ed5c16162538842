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
            anchors { right: parent.right; rightMargin: 16; verticalCenter: parent.verticalCenter }
            onGotItClicked: dragGuide.close()
        }
    }
}
