pragma ComponentBehavior: Bound

import QtQuick
import Webcam 1.0 as Webcam
import "../custom"
import "../modules/others"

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
        kept: false

        SmartWhiteBoardMsg { mainWindow: feature.Window.window }
    }
}
