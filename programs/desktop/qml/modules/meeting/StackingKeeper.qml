import QtQuick
import QtQuick.Window
import Webcam 1.0

/// A window that was hidden for a mark of the screen comes back on top. This sends it behind the call again.
Item {
    id: keeper

    required property Window window
    /// Another program has been in front since the window was.
    property bool covered: false
    property bool wasCovered: false
    property bool marking: false

    function beforeMark() {
        wasCovered = covered
        marking = true
    }

    function afterMark() {
        if (marking)
            mapped.start()
    }

    // By then the window manager has shown the window.
    Timer {
        id: mapped
        interval: 100
        onTriggered: {
            keeper.marking = false
            keeper.covered = keeper.wasCovered
            if (keeper.covered)
                keeper.window.lower()
        }
    }
    Connections {
        target: Application

        function onStateChanged() { if (Application.state !== Qt.ApplicationActive) keeper.covered = true }
    }
    Connections {
        target: keeper.window

        function onActiveChanged() { if (keeper.window.active) keeper.covered = false }
    }
    Connections {
        target: AiRecordingViewModel

        function onMarksChanged() { keeper.afterMark() }
        function onMarkFailed() { keeper.afterMark() }
    }
}
