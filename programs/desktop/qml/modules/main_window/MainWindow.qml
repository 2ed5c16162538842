import QtQuick
import QtQuick.Window
import Qt.labs.settings as Stored
import KorUI 1.0
import Webcam 1.0

/// A window that comes back in the size and state in which it was left.
Window {
    id: mainWin

    property int normalWidth: 1320
    property int normalHeight: 724
    property bool wasMaximized: false
    property bool wasFullScreen: false
    property bool windowRestored: false

    title: Settings.appName()
    transientParent: null  // Else it would wait for the root item to be shown.
    visible: true
    width: 1320
    height: 724
    minimumWidth: 1240
    minimumHeight: 652
    maximumWidth: Math.max(Screen.width, minimumWidth)
    maximumHeight: Math.max(Screen.height, minimumHeight)
    color: KorUI.bgUnconnected

    function restoreState() {
        width = Math.min(Math.max(normalWidth, minimumWidth), maximumWidth)
        height = Math.min(Math.max(normalHeight, minimumHeight), maximumHeight)
        x = Screen.virtualX + (Screen.width - width) / 2
        y = Screen.virtualY + (Screen.height - height) / 2
        if (wasMaximized)
            showMaximized()
        windowRestored = true
    }

    function rememberSize() {
        if (!windowRestored || visibility !== Window.Windowed)
            return
        normalWidth = width
        normalHeight = height
    }

    onWidthChanged: rememberSize()
    onHeightChanged: rememberSize()
    onVisibilityChanged: {
        const large = mainWin.visibility === Window.Maximized || mainWin.visibility === Window.FullScreen
        if (!windowRestored || !large && mainWin.visibility !== Window.Windowed)
            return
        wasMaximized = large
        wasFullScreen = false
        rememberSize()
    }

    Stored.Settings {
        fileName: Settings.startupIniPath
        category: "MainWindow"
        property alias normalWidth: mainWin.normalWidth
        property alias normalHeight: mainWin.normalHeight
        property alias wasMaximized: mainWin.wasMaximized
        property alias wasFullScreen: mainWin.wasFullScreen
    }

    // By then the stored state is loaded.
    Timer {
        interval: 20
        running: true
        onTriggered: mainWin.restoreState()
    }
}
