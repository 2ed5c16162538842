import QtQuick
import QtQuick.Window
import KorUI 1.0
import KorViews 1.0
import Webcam 1.0 as Webcam
import "modules/main_window"
import "modules/preview"
import "modules/toolbar"

/// Holds the windows of the program; itself it is never seen.
Item {
    id: root

    /// From the main window to the toolbar; a running recording is asked about first.
    function openToolbar() {
        topWin.showToolbar()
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
        }

        Previewer {
            id: previewer
            anchors { left: parent.left; right: rightPanel.left; top: topWin.bottom; bottom: bottomBar.top }
        }

        Rectangle {
            id: bottomBar
            objectName: "bottomBar"
            anchors { left: parent.left; right: rightPanel.left; bottom: parent.bottom }
            height: mainWin.unfolded ? 128 : 0
            opacity: height / 128
            visible: height > 0
            color: KorUI.bg01

            Behavior on height { Unfolding {} }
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
        }

        // It is made while the window shows already. Cameras are looked for only when all is there that follows them.
        Loader {
            id: workspace
            anchors.fill: parent
            asynchronous: true
            onLoaded: {
                console.log("UI load OK")
                Webcam.Zeruzezera.onRefreshingCameras()
            }
            onStatusChanged: {
                if (status === Loader.Error)
                    Qt.exit(-1)
            }
        }
    }

    component Unfolding: NumberAnimation {
        duration: KorUI.durationAnimationSlow
        easing.type: Easing.OutQuart
    }

    Component.onCompleted: {
        Views.mainWin = mainWin
        Views.topWin = topWin
        workspace.setSource("Workspace.qml", { topWin, previewer, bottomBar, rightPanel })
    }
}
