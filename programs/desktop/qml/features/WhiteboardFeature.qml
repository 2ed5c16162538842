pragma ComponentBehavior: Bound

import QtQuick
import KorTS 1.0
import Webcam 1.0 as Webcam
import "../custom"
import "../modules/others"
import "../modules/preview"

/// The smart whiteboard's window, and the signals that open and close it.
Item {
    id: feature

    required property Previewer previewer

    Connections {
        target: Webcam.SmartVideo

        function onIsSmartboardChanged() {
            if (Webcam.SmartVideo.isSmartboard)
                smartWhite.made().centre()
            smartWhite.setShown(Webcam.SmartVideo.isSmartboard)
        }
        function onCompleteSmartWhiteChanged() {
            if (Webcam.SmartVideo.completeSmartWhite && !Webcam.Zeruzezera.camera?.smartWhiteMode)
                feature.previewer.notify(TS.korTr("toast_boardsuccess"))
        }
    }

    LazyPopup {
        id: smartWhite
        name: "smartWhite"

        SmartWhiteBoardMsg { mainWindow: feature.Window.window }
    }
}
