import QtQuick
import QtQuick.Templates as T
import QtQuick.Window
import FluFrameless 1.0
import KorUI 1.0
import Webcam 1.0

/// A window with a frame of its own that comes back in the size and state in which it was left.
Window {
    id: mainWin

    required property TopBarWin titleBar
    property bool windowRestored: false
    readonly property bool large: visibility === Window.Maximized || visibility === Window.FullScreen
    readonly property int cornerRadius: large ? 0 : KorUI.radiusStandard

    /// The control outside all pop-ups that the keyboard is on, or was when a pop-up took it.
    property Item keyboardPlace: null
    property bool keyboardInPopup: false

    /// The user has moved the window to another screen.
    signal shownOnScreen(var screen)

    function clampWindowSizeToScreen() {
        resizeWithinLimits(width, height)
    }

    /// A hidden window comes back on the screen on which the user went on working.
    function followToScreen(other) {
        if (visible)
            return
        centreOn(other)
        screen = other
    }

    /// One line less than the screen: a window without a frame that fills it exactly counts as a film on the full
    /// screen, which window managers lay over the windows that stay on top.
    function resizeWithinLimits(wantedWidth, wantedHeight) {
        width = Math.max(Math.min(wantedWidth, Screen.width), minimumWidth)
        height = Math.max(Math.min(wantedHeight, Screen.height - 1), minimumHeight)
    }

    function centreOn(place) {
        x = place.virtualX + (place.width - width) / 2
        y = place.virtualY + (place.height - height) / 2
    }

    function restoreState() {
        if (Settings.mainWindowWidth > 0 && Settings.mainWindowHeight > 0)
            resizeWithinLimits(Settings.mainWindowWidth, Settings.mainWindowHeight)
        centreOn(screen)
        showNormal()
        if (Settings.mainWindowMaximized)
            showMaximized()
        windowRestored = true
    }

    function rememberSize() {
        // A window manager may tell the size of a maximised window before it tells that it is maximised.
        const room = Zeruzezera.screenAvailableGeometryForWindow(mainWin)
        if (!windowRestored || visibility !== Window.Windowed || width === room.width && height === room.height)
            return
        Settings.mainWindowWidth = width
        Settings.mainWindowHeight = height
    }

    function rememberState() {
        if (!windowRestored || visibility === Window.Hidden || visibility === Window.Minimized)
            return
        Settings.mainWindowMaximized = visibility !== Window.Windowed
        rememberSize()
    }

    function followScreen() {
        if (!screen || !windowRestored)
            return
        if (!large)
            clampWindowSizeToScreen()
        visible ? shownOnScreen(screen) : centreOn(screen)
    }

    function isInPopup(item) {
        while (item && item !== T.Overlay.overlay)
            item = item.parent
        return item !== null
    }

    /// Qt leaves the keyboard to nobody when a pop-up closes, and Tab would begin at the window's first button.
    function followKeyboard() {
        const cameFromPopup = keyboardInPopup
        keyboardInPopup = isInPopup(activeFocusItem)
        if (keyboardInPopup)
            return
        if (cameFromPopup && activeFocusItem === contentItem && keyboardPlace?.visible)
            keyboardPlace.forceActiveFocus(Qt.TabFocusReason)
        else
            keyboardPlace = activeFocusItem?.visualFocus ?? activeFocusItem?.activeFocusOnTab ? activeFocusItem : null
    }

    title: Settings.appName()
    transientParent: null  // Else it would wait for the root item to be shown.
    width: 1320
    height: 724
    // The title bar must stay in reach also on a small screen that enlarges everything.
    minimumWidth: Math.min(1240, Math.max(Screen.width, 840))
    minimumHeight: Math.min(652, Math.max(Screen.height - 1 - titleBar.height, 420))
    maximumWidth: Math.max(Screen.width, minimumWidth)
    maximumHeight: Math.max(Screen.height, minimumHeight)
    color: KorUI.bgUnconnected
    LayoutMirroring.enabled: KorUI.rightToLeft
    LayoutMirroring.childrenInherit: true

    onWidthChanged: rememberSize()
    onHeightChanged: rememberSize()
    onVisibilityChanged: rememberState()
    onScreenChanged: screenSettled.restart()
    onActiveFocusItemChanged: followKeyboard()
    Component.onCompleted: restoreState()

    // The limits of the new screen hold only after the current event.
    Timer {
        id: screenSettled
        interval: 0
        onTriggered: mainWin.followScreen()
    }

    Connections {
        target: mainWin.titleBar
        function onMinimizeRequested() { frame.showMinimized() }
    }

    FluFrameless {
        id: frame
        objectName: "frame"
        appbar: mainWin.titleBar
        maximizeButton: mainWin.titleBar.buttonMaximize
        useSystemEffect: true
        isDarkMode: !KorUI.isLightMode
        bordersOff: Zeruzezera.hasSecondaryPopup
        captionOff: Zeruzezera.hasBeginnerGuidePopup
        onCloseRequested: Zeruzezera.closeMainWindow()
        Component.onCompleted: setHitTestVisible(mainWin.titleBar.layoutStandButtons)
        Component.onDestruction: onDestruction()
    }

    WindowShape {
        anchors.fill: parent
        radius: mainWin.cornerRadius
    }

    // The outline sets the window off from others of its colour.
    Rectangle {
        anchors.fill: parent
        z: 1
        visible: !mainWin.large
        radius: mainWin.cornerRadius
        color: "transparent"
        border { width: 1; color: KorUI.border02 }
    }
}
