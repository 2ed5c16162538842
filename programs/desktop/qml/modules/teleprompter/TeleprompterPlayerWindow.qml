import QtQuick
import QtQuick.Controls.Basic
import QtQuick.Window
import FluFrameless 1.0
import KorIcon 1.0
import KorTS 1.0
import KorUI 1.0
import KorViews 1.0
import Webcam 1.0
import "../../custom"

/// The floating window in which the user reads a script while on camera.
DraggableWindow {
    id: player

    required property Window mainWindow
    required property TeleprompterPlayerMemory memory

    /// The margin round the panel, into which the maximize button juts.
    readonly property int resizeOuterPadding: 6
    readonly property int contentInset: 16
    readonly property bool isCountdown: TeleprompterZeruzezera.playState === TeleprompterZeruzezera.Countdown
    readonly property bool isPlaying: TeleprompterZeruzezera.playState === TeleprompterZeruzezera.Playing
    readonly property bool isPaused: TeleprompterZeruzezera.playState === TeleprompterZeruzezera.Paused
    readonly property bool controlsVisible: dragAreaContainsMouse || isPaused
    readonly property bool staysOnTop: TeleprompterViewModel.playerAlwaysOnTop
    readonly property color displayTextColor: colorOr(TeleprompterZeruzezera.textColor, KorUI.text01)
    readonly property color displayBackgroundColor: Qt.alpha(colorOr(TeleprompterZeruzezera.backgroundColor, KorUI.bg02),
                                                             TeleprompterViewModel.backgroundOpacity)
    /// The text has played to its end, and the next play begins anew.
    property bool playbackEnded: false
    /// The text was playing, and plays on when the sheets of settings are closed.
    property bool pausedForSettings: false
    property Item hoveredControl: null

    /// Shows the script in the manager window.
    function editScript() {
        TeleprompterZeruzezera.pause()
        TeleprompterViewModel.selectScript(TeleprompterZeruzezera.activeScriptId)
        Views.teleprompterManager.made().showAndActivate()
    }

    function colorOr(chosen, ofTheme) {
        return chosen === "default" ? ofTheme : chosen
    }

    function controlAt(x, y) {
        const controls = isCountdown ? [] : [...titleBar.buttons, ...bottomBar.buttons, guideLine]
        return controls.find(control => control.enabled && pointInItem(control, x, y)) ?? null
    }

    function togglePlay() {
        if (isPlaying)
            TeleprompterZeruzezera.pause()
        else if (isPaused && !playbackEnded)
            TeleprompterZeruzezera.resume()
        else
            TeleprompterZeruzezera.start(TeleprompterZeruzezera.activeScriptId)
        playbackEnded = false
        bottomBar.closeSettings()
    }

    function resetPosition() {
        playbackEnded = false
        script.jumpTo(0)
    }

    function pauseForSettings() {
        pausedForSettings = isPlaying
        TeleprompterZeruzezera.pause()
    }

    function resumeAfterSettings() {
        if (pausedForSettings)
            TeleprompterZeruzezera.resume()
        pausedForSettings = false
    }

    /// For a way out of the player, which a sheet of settings must not set playing.
    function dropSettings() {
        pausedForSettings = false
        bottomBar.closeSettings()
    }

    /// The user starts a script while the player shows, perhaps behind other windows.
    function comeForward() {
        showNormal()
        Zeruzezera.bringToFront(player)
    }

    function protectFromCapture() {
        QmlHelper.setWindowCaptureProtected(player, true)
    }

    title: TS.korTr("teleprompter")
    flags: Qt.Window | Qt.FramelessWindowHint | (staysOnTop ? Qt.WindowStaysOnTopHint : 0)
    // It stays when the main window is minimized or hidden. A bare null would be overwritten in a LazyPopup.
    transientParent: null as Window
    LayoutMirroring.enabled: KorUI.rightToLeft
    LayoutMirroring.childrenInherit: true
    width: 330
    height: 556
    minimumWidth: 296
    minimumHeight: 500
    color: "transparent"
    // The margin is cut off the window, so the handles reach that much further in.
    resizeHandleThickness: resizeOuterPadding + 6
    resizeCornerThickness: resizeOuterPadding + 14
    contentCursor: guideLine.pressed || hoveredControl === guideLine ? Qt.SizeVerCursor
                   : hoveredControl ? Qt.PointingHandCursor : Qt.ArrowCursor

    onVisibleChanged: if (visible) protectFromCapture()
    onStaysOnTopChanged: protectSoon.start()
    onClosing: TeleprompterZeruzezera.closePlayer()
    onIsDragBlockedAtRequested: (x, y, result) => result.blocked = controlAt(x, y) !== null
    onDragAreaPositionChanged: (x, y) => hoveredControl = controlAt(x, y)
    onDragAreaExited: hoveredControl = null
    Component.onCompleted: placement.place()

    Connections {
        target: TeleprompterZeruzezera

        function onActiveScriptIdChanged() {
            player.dropSettings()
            player.resetPosition()
            if (TeleprompterZeruzezera.hasActiveScript)
                player.comeForward()
        }
        function onActiveScriptContentChanged() {
            if (!player.isPlaying && !player.isPaused)
                player.resetPosition()
        }
        function onPlayerActivationRequested() { player.comeForward() }
    }

    // The system may make the window anew when its flags change.
    Timer {
        id: protectSoon
        interval: 0
        onTriggered: player.protectFromCapture()
    }
    Shortcut {
        sequence: "Space"
        enabled: !player.isCountdown
        autoRepeat: false
        onActivated: player.togglePlay()
    }
    Shortcut {
        sequence: "Up"
        enabled: !player.isCountdown
        onActivated: script.stepLines(-1)
    }
    Shortcut {
        sequence: "Down"
        enabled: !player.isCountdown
        onActivated: script.stepLines(1)
    }

    TeleprompterPlacement {
        id: placement
        window: player
        mainWindow: player.mainWindow
        memory: player.memory
    }
    WindowShape {
        anchors.fill: panel
        radius: panel.radius + 2  // Without a compositor the soft edge of the panel's corners would be black.
        bulge: maximize.visible ? Qt.rect(maximize.x, maximize.y, maximize.width, maximize.height) : Qt.rect(0, 0, 0, 0)
    }

    Rectangle {
        id: panel
        anchors { fill: parent; margins: player.resizeOuterPadding }
        radius: 20
        color: player.displayBackgroundColor

        // Below the text, so that it strikes through no word.
        TeleprompterGuideLine {
            id: guideLine
            memory: player.memory
        }
        TeleprompterScrollingText {
            id: script
            anchors { fill: parent; margins: player.contentInset }
            enabled: !player.isCountdown
            readingLineY: guideLine.lineY - player.contentInset
            fontSize: TeleprompterZeruzezera.fontSize
            color: player.displayTextColor
            backgroundColor: player.displayBackgroundColor
            playing: player.isPlaying && player.visible
            onEnded: {
                player.playbackEnded = true
                TeleprompterZeruzezera.pause()
            }
        }
        TeleprompterTitleBar {
            id: titleBar
            visible: player.controlsVisible
            enabled: !player.isCountdown
            onEditClicked: {
                TeleprompterZeruzezera.reportPromptControlAction("edit")
                placement.restore()
                player.dropSettings()
                player.editScript()
            }
            onCloseClicked: {
                player.editScript()
                TeleprompterZeruzezera.closePlayer()
            }
        }
        TeleprompterBottomBar {
            id: bottomBar
            visible: player.controlsVisible
            enabled: !player.isCountdown
            onSettingsShownChanged: settingsShown ? player.pauseForSettings() : player.resumeAfterSettings()
            onPlayClicked: player.togglePlay()
            onBackToTopClicked: {
                TeleprompterZeruzezera.reportPromptControlAction("back_to_top")
                player.resetPosition()
            }
        }
        Rectangle {
            anchors.fill: parent
            radius: parent.radius
            color: player.isCountdown ? KorUI.mask01 : "transparent"
            border { width: 1; color: KorUI.border03 }
        }
        Text {
            objectName: "countdown"
            anchors.centerIn: parent
            visible: player.isCountdown
            text: TeleprompterZeruzezera.remainingCountdownSec
            color: KorUI.white70
            renderType: Text.NativeRendering  // At this size the usual way gives wavy edges.
            font { family: KorUI.fontFamily; pixelSize: 240; weight: Font.Medium }
        }
    }

    AbstractButton {
        id: maximize
        objectName: "maximizePlayer"
        anchors { right: parent.right; top: parent.top; margins: 2 }
        z: 1001  // Above the corner by which the window is sized.
        width: 24
        height: 24
        visible: player.controlsVisible && !player.isCountdown
        hoverEnabled: false  // It would hide the pointer from the drag area, which decides whether the button shows.
        focusPolicy: Qt.TabFocus
        Accessible.role: Accessible.Button
        Accessible.name: placement.maximized ? TS.korTr("window_restore") : TS.korTr("window_maximize")
        onClicked: placement.toggleMaximized()

        background: Rectangle {
            radius: width / 2
            color: pointer.hovered ? KorUI.select : KorUI.bg03
            border { width: 1; color: maximize.visualFocus ? KorUI.brandGreen : KorUI.border02 }
        }

        KorIconText {
            anchors.centerIn: parent
            width: 14
            height: 14
            text: placement.maximized ? KorIcon.iconMini1 : KorIcon.iconMaximise
            colorNormal: KorUI.text02
        }
        HoverHandler {
            id: pointer
            cursorShape: Qt.PointingHandCursor
        }
    }
}
