import QtQuick
import KorViews 1.0
import Webcam 1.0 as Webcam
import "modules/main_window"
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
        objectName: "mainWin"
        titleBar: topWin
        onShownOnScreen: screen => toolbar.screenChanged(screen)

        TopBarWin {
            id: topWin
            width: parent.width
            onMenuClicked: workspace.missed = "menuClicked"
            onAccountClicked: workspace.missed = "accountClicked"
        }

        // It is made while the window shows already. Cameras are looked for only when all is there that follows them.
        Loader {
            id: workspace

            /// The last click on the title bar that came before anybody could answer it.
            property string missed

            anchors.fill: parent
            asynchronous: true
            onLoaded: {
                console.log("UI load OK")
                Webcam.Zeruzezera.onRefreshingCameras()
                if (missed)
                    topWin[missed]()
            }
            onStatusChanged: {
                if (status === Loader.Error)
                    Qt.exit(-1)
            }
        }
        Timer {
            interval: 1000
            running: workspace.status === Loader.Ready
            onTriggered: Views.startIsOver = true
        }
    }

    Component.onCompleted: {
        Views.mainWin = mainWin
        workspace.setSource("Workspace.qml", { topWin })
    }
}
