import QtQuick
import QtQuick.Window
import KorIcon 1.0
import KorTS 1.0
import KorUI 1.0
import KorViews 1.0
import Webcam 1.0
import "../../custom"

/// The title bar of the main window: the program's name, the account, the settings menu and the window's buttons.
Rectangle {
    id: bar

    /// The entrance of the first camera is over.
    property bool coldStartPlayed: false
    /// How far the right panel is out; the bar continues it upwards.
    property real panelWidth: 0
    /// Draws the eye to the settings menu; it clears itself after a while.
    property bool startbeginFQA: false
    /// The settings menu, which hangs below menuButton, is open.
    property bool menuShown: false
    readonly property alias loginButton: account
    readonly property alias menuButton: more
    readonly property alias buttonMaximize: maximize
    readonly property alias layoutStandButtons: buttons
    readonly property bool windowIsLarge: Window.visibility === Window.Maximized
                                          || Window.visibility === Window.FullScreen

    signal showToolbar()
    signal menuClicked()
    signal accountClicked()
    signal minimizeRequested()

    function maxClickListener() {
        windowIsLarge ? Window.window.showNormal() : Window.window.showMaximized()
    }

    function minClickListener() {
        minimizeRequested()
    }

    function closeClickListener() {
        if (Settings.closeWindowType === Settings.HideWindow) {
            Window.window.close()
        } else if (QmlHelper.appExitNeedsRecordingConfirm()) {
            Views.exitRecordingMain.open()
        } else {
            Window.window.hide()
            Qt.exit(0)
        }
    }

    height: 44
    color: Zeruzezera.camera && coldStartPlayed ? KorUI.bg01 : KorUI.bgUnconnected

    Timer {
        interval: 3000
        running: bar.startbeginFQA
        onTriggered: bar.startbeginFQA = false
    }

    Rectangle {
        anchors.right: parent.right
        width: bar.panelWidth
        height: parent.height
        opacity: width / 280
        color: KorUI.bg02
    }

    Text {
        anchors { left: parent.left; leftMargin: 25; verticalCenter: parent.verticalCenter }
        text: Settings.appName()
        color: KorUI.text01
        font { family: KorUI.fontFamily; pixelSize: 12; weight: Font.Medium }
    }

    Row {
        id: buttons
        anchors { right: parent.right; rightMargin: KorUI.marginLarge; verticalCenter: parent.verticalCenter }
        spacing: 6

        Item {
            readonly property real room: 280 - KorUI.marginLarge - icons.width - buttons.spacing
            readonly property bool fits: account.width + 4 <= room

            // Beside the panel where its text is too long for the room above, so that it never lies across the edge.
            width: !account.visible ? 0 : account.width + (fits || bar.panelWidth === 0 ? 0 : room + 4)
            height: account.height

            AccountButton {
                id: account
                anchors.left: parent.left
                onClicked: bar.accountClicked()
            }
        }
        Row {
            id: icons
            spacing: buttons.spacing

            IconButton {
                visible: QmlHelper.getUrlBySystemRegion() !== ""
                glyph: KorIcon.iconCommunity
                text: TS.korTr("community")
                onClicked: QmlHelper.openCommunity()
            }
            IconButton {
                visible: enabled
                enabled: Zeruzezera.camera !== null
                glyph: KorIcon.iconMini
                text: TS.korTr("tool_bar")
                onClicked: bar.showToolbar()
            }
            IconButton {
                id: more
                glyph: KorIcon.iconGengduoshezhi
                text: TS.korTr("more_settings")
                highlighted: bar.startbeginFQA || bar.menuShown
                onClicked: bar.menuClicked()

                Rectangle {
                    objectName: "redDot"
                    anchors { top: parent.top; right: parent.right; margins: 3 }
                    width: 6
                    height: 6
                    radius: 3
                    visible: Zeruzezera.showRedDot || AppUpgradeTask.state === AppUpgradeTask.FoundNew
                    color: KorUI.error
                }
            }
            Rectangle {
                anchors.verticalCenter: parent.verticalCenter
                width: 1
                height: 12
                color: KorUI.border03
            }
            IconButton {
                glyph: KorIcon.iconZuixiaohua
                text: TS.korTr("minimize")
                onClicked: bar.minClickListener()
            }
            IconButton {
                id: maximize
                glyph: bar.windowIsLarge ? KorIcon.iconZuidahuahuanyuan : KorIcon.iconZuidahua
                text: bar.windowIsLarge ? TS.korTr("window_restore") : TS.korTr("window_maximize")
                onClicked: bar.maxClickListener()
            }
            IconButton {
                glyph: KorIcon.iconGuanbi
                text: TS.korTr("window_close")
                onClicked: bar.closeClickListener()
            }
        }
    }
}
