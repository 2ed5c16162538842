import QtQuick
import QtQuick.Window
import KorUI 1.0
import Webcam 1.0
import "../../custom" as Custom
import "popup"

/// The compact bar that stands in for the main window and stays on top of all others.
Item {
    id: toolbar

    /// The pop-up that was opened last. Tooltips would lie over it.
    property Custom.LazyPopup lastPopup: null

    /// The user asks for the main window.
    signal showMainWin()
    /// The user has dragged the bar to another screen.
    signal toolbarScreenChanged(var screen)
    // Each pop-up and the tooltip of the bar listen to these.
    signal hideAllPopup()
    signal hideAllTooltip()

    function showToolbar(value) {
        Zeruzezera.showToolWin = value
    }

    /// The main window is on another screen now; a hidden bar will come up there.
    function screenChanged(screen) {
        if (!screen || bar.visible)
            return
        bar.screen = screen
        bar.dragged = false
        bar.keepPlace()
    }

    function sendToTray() {
        bar.hide()
        Zeruzezera.setCurUIMode(Zeruzezera.SystemTray)
        Zeruzezera.closeMainWindow()
    }

    visible: false

    Connections {
        target: Zeruzezera
        function onShowToolWinChanged() {
            sections.read()
            bar.visible = Zeruzezera.showToolWin
        }
    }

    ToolbarPopup {
        id: bar

        /// Until the user moves it, it comes up in the middle of its screen's lower edge.
        property bool dragged: false
        property int widthBefore: 0

        function keepPlace() {
            const room = Zeruzezera.screenAvailableGeometryForWindow(bar)
            if (!dragged)
                setGeometry(room.x + (room.width - width) / 2, room.y + room.height - height, width, height)
        }

        /// Presets come and go at its beginning. All that follows them stays, perhaps under the pointer.
        function keepEnd() {
            const growth = width - widthBefore
            widthBefore = width
            if (!visible)
                keepPlace()
            else if (!KorUI.rightToLeft)
                x = Math.max(Zeruzezera.screenAvailableGeometryForWindow(bar).x, x - growth)
        }

        function hideCompanions() {
            toolbar.hideAllPopup()
            toolbar.hideAllTooltip()
        }

        objectName: "bar"
        title: Settings.appName()
        flags: Qt.Dialog | Qt.FramelessWindowHint | Qt.WindowStaysOnTopHint
        transientParent: null  // Else it would wait for the root item to be shown.
        width: Math.max(sections.implicitWidth, 1)
        height: 64
        color: KorUI.bg02

        onWidthChanged: keepEnd()
        onVisibleChanged: {
            if (visible)
                keepPlace()
            else if (!Zeruzezera.windowsAside)
                hideCompanions()
        }
        onScreenChanged: {
            hideCompanions()
            if (visible && dragged && screen)
                toolbar.toolbarScreenChanged(screen)
        }
        onClosing: close => {
            close.accepted = false
            toolbar.sendToTray()
        }

        MouseArea {
            property point grip
            /// The window manager has taken this drag over, and keeps the release to itself. Asked a second time, it
            /// would leave the bar sticking to the pointer. Without a window manager the bar moves itself.
            property bool handedOver: false

            anchors.fill: parent
            onPressed: mouse => {
                toolbar.hideAllPopup()
                grip = Qt.point(mouse.x, mouse.y)
                handedOver = false
            }
            onPositionChanged: mouse => {
                bar.dragged = true
                handedOver = handedOver || bar.startSystemMove()
                if (!handedOver)
                    bar.setGeometry(bar.x + mouse.x - grip.x, bar.y + mouse.y - grip.y, bar.width, bar.height)
            }
        }

        // Most users never open the toolbar, so its content isn't read at the start. It must be there when the bar
        // shows: under Wayland, GNOME keeps a window invisible that grows at that moment.
        Loader {
            id: sections

            function read() {
                if (status === Loader.Null)
                    setSource("ToolbarSections.qml", { toolbar: toolbar })
            }

            height: parent.height
        }
    }
}
