pragma ComponentBehavior: Bound

import QtQuick
import Webcam 1.0 as Webcam
import "../custom"

/// The smart whiteboard's window, and the signals that open and close it.
Item {
    id: feature

    Connections {
        target: Webcam.SmartVideo

        function onIsSmartboardChanged() {
            if (Webcam.SmartVideo.isSmartboard)
                smartWhite.made().centre()
            smartWhite.setShown(Webcam.SmartVideo.isSmartboard)
        }
    }

    LazyPopup {
        id: smartWhite
        name: "smartWhite"
        source: Qt.resolvedUrl("../modules/others/SmartWhiteBoardMsg.qml")
        properties: ({ mainWindow: feature.Window.window })
    }
}
