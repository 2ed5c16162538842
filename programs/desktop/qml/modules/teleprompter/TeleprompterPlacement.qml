import QtQuick
import Webcam 1.0

/// Keeps the size and the place of the player's window: the size from one run to the next, the place for one run.
Item {
    id: placement

    required property Window window
    /// The player first shows on this window's screen.
    required property Window mainWindow
    required property TeleprompterPlayerMemory memory

    readonly property int defaultWidth: 330
    readonly property int defaultHeight: 560
    readonly property int floatingWindowEdgeMargin: 8
    readonly property int floatingWindowTopMargin: 8
    /// What the player's screen has free for windows.
    property rect room
    readonly property bool fillsRoom: Math.abs(window.width - room.width) <= 1 && Math.abs(window.height - room.height) <= 1
    readonly property bool maximized: fillsRoom && Math.abs(window.x - room.x) <= 1 && Math.abs(window.y - room.y) <= 1

    function roomOf(shown) {
        const free = Zeruzezera.screenAvailableGeometryForWindow(shown)
        return free.width > 0 && free.height > 0
            ? free : Qt.rect(0, 0, Math.max(window.width, defaultWidth), Math.max(window.height, defaultHeight))
    }

    function updateLimits() {
        room = roomOf(window)
        window.maximumWidth = Math.max(room.width, window.minimumWidth)
        window.maximumHeight = Math.max(room.height, window.minimumHeight)
        window.width = Math.min(window.width, window.maximumWidth)
        window.height = Math.min(window.height, window.maximumHeight)
    }

    /// To the normal size and place; where it doesn't fit there, to the upper right of the other window's screen.
    function restoreBeside(other) {
        const within = (wanted, least, most) => Math.max(least, Math.min(wanted, most))
        const width = within(Settings.playerWidth > 0 ? Settings.playerWidth : defaultWidth, window.minimumWidth, window.maximumWidth)
        const height = within(Settings.playerHeight > 0 ? Settings.playerHeight : defaultHeight, window.minimumHeight, window.maximumHeight)
        const x = memory.normalX
        const y = memory.normalY
        if (x >= room.x && x + width <= room.x + room.width && y >= room.y && y + height <= room.y + room.height)
            return window.setGeometry(x, y, width, height)
        const free = roomOf(other)
        window.setGeometry(free.x + Math.max(0, free.width - width - floatingWindowEdgeMargin),
                           free.y + within(free.height - height, 0, floatingWindowTopMargin), width, height)
    }

    function place() {
        const screenBefore = Array.from(Application.screens).find(screen => screen.name === memory.screenName)
        if (screenBefore)
            window.screen = screenBefore
        updateLimits()
        restoreBeside(mainWindow)
    }

    function restore() {
        if (maximized)
            restoreBeside(window)
    }

    function toggleMaximized() {
        updateLimits()
        maximized ? restore() : window.setGeometry(room.x, room.y, room.width, room.height)
    }

    // A window manager may tell the size of a maximized window before its place.
    function remember() {
        if (!window.visible || fillsRoom)
            return
        Settings.playerWidth = window.width
        Settings.playerHeight = window.height
        memory.normalX = window.x
        memory.normalY = window.y
        memory.screenName = Screen.name
    }

    // Size and place may change one after the other.
    Timer {
        id: rememberSoon
        interval: 0
        onTriggered: placement.remember()
    }
    Connections {
        target: placement.window

        function onWidthChanged() { rememberSoon.start() }
        function onHeightChanged() { rememberSoon.start() }
        function onXChanged() { rememberSoon.start() }
        function onYChanged() { rememberSoon.start() }
        function onScreenChanged() { placement.updateLimits() }
    }
}
