import QtQuick
import KorUI 1.0
import KorViews 1.0
import Webcam 1.0 as Webcam
import "features"
import "modules/bottom"
import "modules/main_window"
import "modules/preview"
import "modules/right_panel"

/// The main window below its title bar: preview, bottom bar and right panel, and each feature's pop-ups and signal routes.
Item {
    id: workspace

    required property TopBarWin topWin
    /// The bottom bar and the right panel are out.
    readonly property bool unfolded: Webcam.Zeruzezera.camera !== null && previewer.coldStartPlayed

    Component.onCompleted: Views.topWin = topWin

    component Unfolding: NumberAnimation {
        duration: KorUI.durationAnimationSlow
        easing.type: Easing.OutQuart
    }

    Previewer {
        id: previewer
        anchors { left: parent.left; right: rightPanel.left; top: parent.top; bottom: bottomBar.top }
        anchors.topMargin: workspace.topWin.height
    }

    Rectangle {
        id: bottomBar
        objectName: "bottomBar"
        anchors { left: parent.left; right: rightPanel.left; bottom: parent.bottom }
        height: workspace.unfolded ? 128 : 0
        opacity: height / 128
        visible: height > 0
        color: KorUI.bg01
        onHeightChanged: {
            Webcam.BeginnerGuide.adjustContentY = height
            if (height === 128)
                bottomControl.coldStartPlayed = true
        }

        Behavior on height { Unfolding {} }

        BottomControl {
            id: bottomControl
            anchors.verticalCenter: parent.verticalCenter
            width: parent.width / scale
            height: 85
            scale: Math.min(1, parent.width / leastWidth)
            transformOrigin: Item.Left
        }
    }

    Rectangle {
        id: rightPanel
        objectName: "rightPanel"
        anchors { right: parent.right; top: previewer.top; bottom: parent.bottom }
        width: workspace.unfolded ? 280 : 0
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

    CameraFeature { anchors.fill: parent }
    PreviewFeature {
        anchors.fill: parent
        coldStartPlayed: previewer.coldStartPlayed
    }
    ControlsFeature { anchors.fill: parent }
    VirtualCameraFeature { anchors.fill: parent }
    AreasFeature {
        anchors.fill: parent
        previewer: previewer
    }
    WhiteboardFeature { anchors.fill: parent }
    OverlayFeature {}
    MeetingFeature {
        id: meetings
        anchors.fill: parent
        bottomControl: bottomControl
    }
    AccountFeature {
        anchors.fill: parent
        topWin: workspace.topWin
        coldStartPlayed: previewer.coldStartPlayed
    }
    TeleprompterFeature { bottomBar: bottomBar }
    UpdatesFeature {
        anchors.fill: parent
        coldStartPlayed: previewer.coldStartPlayed
    }
    RemoteFeature { anchors.fill: parent }
    LogsFeature { anchors.fill: parent }
    ShellFeature {
        anchors.fill: parent
        topWin: workspace.topWin
        coldStartPlayed: previewer.coldStartPlayed
        onGuideEnded: rightSettings.openPtzControl()
        onGuideOver: meetings.offerFeatureGuide()
        onMeetingRequested: meetings.startFromTray()
    }

    Binding {
        target: workspace.topWin
        property: "coldStartPlayed"
        value: previewer.coldStartPlayed
    }
    Binding {
        target: workspace.topWin
        property: "panelWidth"
        value: rightPanel.width
    }
}
