import QtQuick
import QtQuick.Window
import KorUI 1.0
import KorViews 1.0
import Webcam 1.0
import "../toolbar/popup"

/// A rounded window of its own, which shows also while the main window doesn't, and is moved by its ground.
ToolbarPopup {
    id: window

    /// The meeting's window opens on the screen of this one.
    required property Window mainWindow

    /// What that screen has free for windows.
    function room() {
        return Zeruzezera.screenAvailableGeometryForWindow(mainWindow)
    }

    function moveToMiddle() {
        Views.centre(window, room())
    }

    flags: Qt.Window | Qt.FramelessWindowHint | Qt.WindowStaysOnTopHint
    transientParent: null as Window  // A bare null would be overwritten in a LazyPopup.
    color: KorUI.bg02

    MouseArea {
        property point held

        anchors.fill: parent
        onPressed: mouse => held = Qt.point(mouse.x, mouse.y)
        onPositionChanged: mouse => window.setGeometry(window.x + mouse.x - held.x, window.y + mouse.y - held.y,
                                                       window.width, window.height)
    }
}
