import QtQuick
import QtQuick.Window
import KorUI 1.0
import KorViews 1.0
import Webcam 1.0 as Webcam
import "features"
import "modules/bottom"
import "modules/main_window"
import "modules/preview"
import "modules/right_panel"
import "modules/toolbar"

/// Holds the windows of the program; itself it is never seen.
Item {
    id: root

    /// From the main window to the toolbar; a running recording is asked about first.
    function openToolbar() {
        shell.openToolbar()
    }

    function openMainWin() {
        Webcam.Zeruzezera.ShowMainWindow()
    }

    Toolbar {
        id: toolbar
        objectName: "toolbar"
        onShowMainWin: root.openMainWin()
        onToolbarScreenChanged: screen => mainWin.followToScreen(screen)
    }

    MainWindow {
        id: mainWin

        /// The bottom bar and the right panel are out.
        readonly property bool unfolded: Webcam.Zeruzezera.camera !== null && previewer.coldStartPlayed

        objectName: "mainWin"
        titleBar: topWin
        onShownOnScreen: screen => toolbar.screenChanged(screen)

        TopBarWin {
            id: topWin
            width: parent.width
            coldStartPlayed: previewer.coldStartPlayed
            panelWidth: rightPanel.width
            onShowToolbar: shell.requestToolbar()
            onShowSoftwareSettings: Views.softwareSettings.open()
        }

        Previewer {
            id: previewer
            anchors { left: parent.left; right: rightPanel.left; top: topWin.bottom; bottom: bottomBar.top }
        }

        Rectangle {
            id: bottomBar

            /// It has come out at least once.
            property bool coldStartPlayed: false

            objectName: "bottomBar"
            anchors { left: parent.left; right: rightPanel.left; bottom: parent.bottom }
            height: mainWin.unfolded ? 128 : 0
            opacity: height / 128
            visible: height > 0
            color: KorUI.bg01
            onHeightChanged: coldStartPlayed = coldStartPlayed || height === 128

            Behavior on height { Unfolding {} }

            BottomControl {
                id: bottomControl
                anchors.verticalCenter: parent.verticalCenter
                width: parent.width
                height: 85
                coldStartPlayed: bottomBar.coldStartPlayed
            }
        }

        Rectangle {
            id: rightPanel
            objectName: "rightPanel"
            anchors { right: parent.right; top: topWin.bottom; bottom: parent.bottom }
            width: mainWin.unfolded ? 280 : 0
            opacity: width / 280
            visible: width > 0
            color: KorUI.bg02

            Behavior on width { Unfolding {} }

            // It keeps its width and slides in, so that nothing in it is laid out anew.
            RightSettings {
                id: rightSettings
                width: 280
                height: parent.height
            }
        }

        // Each feature's pop-ups and signal routes.
        CameraFeature {
            anchors.fill: parent
            bottomControl: bottomControl
        }
        PreviewFeature {
            anchors.fill: parent
        }
        ControlsFeature {
            anchors.fill: parent
            rightSettings: rightSettings
            previewer: previewer
        }
        VirtualCameraFeature {
            anchors.fill: parent
            rightSettings: rightSettings
            previewer: previewer
        }
        ShellFeature {
            id: shell
            anchors.fill: parent
            coldStartPlayed: previewer.coldStartPlayed
            onGuideEnded: {
                rightSettings.openPtzControl()
                topWin.startbeginFQA = true
            }
        }
    }

    Binding {
        target: Webcam.BeginnerGuide
        property: "adjustContentY"
        value: bottomBar.height
    }

    component Unfolding: NumberAnimation {
        duration: KorUI.durationAnimationSlow
        easing.type: Easing.OutQuart
    }

    Component.onCompleted: {
        Views.mainWin = mainWin
        Views.topWin = topWin
        console.log("UI load OK")
        Webcam.Zeruzezera.onRefreshingCameras()
    }
}
