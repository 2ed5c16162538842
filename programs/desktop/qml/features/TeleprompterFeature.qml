pragma ComponentBehavior: Bound

import QtQuick
import Webcam 1.0
import "../custom"
import "../modules/teleprompter"

/// The two windows of the teleprompter, and the ways between them.
Item {
    id: feature

    /// The main window's, with the buttons that end a recording.
    required property Item bottomBar
    readonly property Window mainWindow: Window.window as Window

    Connections {
        target: TeleprompterZeruzezera

        function onPlayerVisibleChanged() { player.setShown(TeleprompterZeruzezera.playerVisible) }
    }
    // A camera whose cable loses contact restarts, and the speech goes on meanwhile.
    Timer {
        interval: 10000
        running: !Zeruzezera.camera && !Zeruzezera.connecting
        onTriggered: {
            manager.close()
            TeleprompterZeruzezera.closePlayer()
        }
    }

    LazyPopup {
        id: manager
        name: "teleprompterManager"
        secondary: false
        source: Qt.resolvedUrl("../modules/teleprompter/TeleprompterManagerWindow.qml")
        properties: ({ mainWindow: feature.mainWindow, bottomBar: feature.bottomBar })
    }
    TeleprompterPlayerMemory { id: playerMemory }
    LazyPopup {
        id: player
        secondary: false
        source: Qt.resolvedUrl("../modules/teleprompter/TeleprompterPlayerWindow.qml")
        properties: ({ mainWindow: feature.mainWindow, memory: playerMemory })
    }
}
