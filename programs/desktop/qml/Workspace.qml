import QtQuick
import KorViews 1.0
import Webcam 1.0 as Webcam
import "features"
import "modules/bottom"
import "modules/main_window"
import "modules/preview"
import "modules/right_panel"

/// All of the main window that its first frame doesn't show: what is in the bottom bar and the right panel, and each
/// feature's pop-ups and signal routes.
Item {
    id: workspace

    required property TopBarWin topWin
    required property Previewer previewer
    required property Item bottomBar
    required property Item rightPanel

    BottomControl {
        id: bottomControl
        parent: workspace.bottomBar
        anchors.verticalCenter: parent.verticalCenter
        width: parent.width
        height: 85
    }
    // It keeps its width and slides in, so that nothing in it is laid out anew.
    RightSettings {
        id: rightSettings
        parent: workspace.rightPanel
        width: 280
        height: parent.height
    }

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
        previewer: workspace.previewer
    }
    VirtualCameraFeature {
        anchors.fill: parent
        rightSettings: rightSettings
        previewer: workspace.previewer
    }
    ShellFeature {
        id: shell
        anchors.fill: parent
        coldStartPlayed: workspace.previewer.coldStartPlayed
        onGuideEnded: {
            rightSettings.openPtzControl()
            workspace.topWin.startbeginFQA = true
        }
    }

    Connections {
        target: workspace.topWin
        function onShowToolbar() { shell.requestToolbar() }
        function onShowSoftwareSettings() { Views.softwareSettings.open() }
    }
    Connections {
        target: workspace.bottomBar
        function onHeightChanged() {
            Webcam.BeginnerGuide.adjustContentY = workspace.bottomBar.height
            if (workspace.bottomBar.height === 128)
                bottomControl.coldStartPlayed = true
        }
    }
}
