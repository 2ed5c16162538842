pragma ComponentBehavior: Bound

import QtQuick
import KorIcon 1.0
import KorTS 1.0
import KorUI 1.0
import Webcam 1.0
import "../../custom" as Custom
import "popup"

/// All that the toolbar shows, from left to right, and the pop-ups of its buttons.
Item {
    id: sections

    required property Toolbar toolbar

    /// Shows a tooltip at a button, unless a pop-up is open; an empty text hides the one of this button.
    function hint(text, button) {
        if (text === "" && tooltip.button !== button)
            return
        if (text === "" || toolbar.lastPopup?.shown) {
            tooltip.close()
            return
        }
        tooltip.button = button
        tooltip.made().contentText = text
        tooltip.showAtButton()
    }

    /// As in the main window.
    function followFirewall() {
        const [shown, due] = RemoteControl.firewallClosed ? [remoteCode, firewall] : [firewall, remoteCode]
        if (shown.shown)
            due.showAlone()
    }

    implicitWidth: windowButtons.width + 12 + row.width + 12

    component Divider: Rectangle {
        objectName: "divider"
        anchors.verticalCenter: parent.verticalCenter
        width: 1
        height: 32
        color: KorUI.border02
    }
    component WindowButton: Custom.IconButton {
        width: 32
        height: 32
        radius: 0
        hasToolTip: false
        onHoveredChanged: sections.hint(hovered ? text : "", this)
    }

    Rectangle {
        id: windowButtons
        anchors.left: parent.left
        width: 33
        height: parent.height
        color: KorUI.bg01

        Column {
            WindowButton {
                glyph: KorIcon.iconGuanbi
                text: TS.korTr("window_close")
                onClicked: sections.toolbar.sendToTray()
            }
            WindowButton {
                glyph: KorIcon.iconMax
                text: TS.korTr("system_showMain")
                onClicked: sections.toolbar.showMainWin()
            }
        }
        Divider {
            anchors.right: parent.right
            height: parent.height
        }
    }

    Row {
        id: row
        anchors { left: windowButtons.right; leftMargin: 12 }
        height: parent.height
        spacing: 16

        PTZZeruzezera {
            id: view
            anchors.verticalCenter: parent.verticalCenter
            onShowPtzPanel: (Zeruzezera.camera?.supportPTZDrag ? ptzPanel : viewPanel).showAlone()
            onHint: (text, button) => sections.hint(text, button)
            onResetClicked: sections.toolbar.hideAllPopup()
        }
        Divider {}
        PresetRow {
            id: presets
            anchors.verticalCenter: parent.verticalCenter
            onClicked: sections.toolbar.hideAllPopup()
            onHint: (text, button) => sections.hint(text, button)
        }
        Divider { visible: presets.visible }
        SecondLastSubarea {
            id: modes
            anchors.verticalCenter: parent.verticalCenter
            onClicked: sections.toolbar.hideAllPopup()
            onExpandTracking: tracking.toggle()
            onExpandWhiteboard: whiteboardKinds.toggle()
            onExpandDeskView: deskView.toggle()
            onVirtualCameraMissing: whiteboardInstaller.showAlone()
            onCameraOccupied: occupied.showAlone()
            onHint: (key, button) => sections.hint(key === "" ? "" : TS.korTr(key), button)
        }
        Divider {}
        LastSubarea {
            id: last
            anchors.verticalCenter: parent.verticalCenter
            onBackgroundClicked: (VirtualCamInstall.hasVirtualCamera && !Settings.userUnInstallVcam ? backgrounds
                                                                                                    : installer).toggle()
            onGestureClicked: gestures.toggle()
            onRemoteClicked: RemoteControl.showRemoteQRCode() ? remoteCode.toggle() : firewall.showAlone()
            onMoreSettingClicked: picture.toggle()
            onHint: (text, button) => sections.hint(text, button)
        }
        Divider {}
        ToolbarMeetingButton {
            id: meeting
            anchors.verticalCenter: parent.verticalCenter
            onMouseClicked: sections.toolbar.hideAllPopup()
            onHint: text => sections.hint(text, meeting)
        }
    }

    Connections {
        target: sections.toolbar
        function onHideAllTooltip() { tooltip.close() }
    }

    Connections {
        target: RemoteControl
        function onFirewallChanged() { sections.followFirewall() }
    }

    component Place: BarPopup { toolbar: sections.toolbar }

    Place {
        id: tooltip
        KorTooltip {}
    }
    Place {
        id: ptzPanel
        button: view.joystick
        coversButton: true
        PtzPanelPopup {}
    }
    Place {
        id: viewPanel
        button: view.joystick
        coversButton: true
        ViewPanelPopup {}
    }
    Place {
        id: tracking
        button: modes.trackingButton
        TrackModePopup { onSelectAiTrackMode: modes.startTracking() }
    }
    Place {
        id: whiteboardKinds
        button: modes.whiteboardButton
        ExpandWhiteboardPopup { onSelectWhiteBoardMode: modes.whiteboardButton.mouseClicked() }
    }
    Place {
        id: whiteboardInstaller
        button: modes.whiteboardButton
        VirtualCameraInstallerPopup {}
    }
    Place {
        id: occupied
        button: modes.whiteboardButton
        CameraOccupiedPopup {}
    }
    Place {
        id: deskView
        button: modes.deskViewButton
        OverheadShotPopup {}
    }
    Place {
        id: backgrounds
        button: last.backgroundButton
        VirtualBackgroundPopup {}
    }
    Place {
        id: installer
        button: last.backgroundButton
        VirtualCameraInstallerPopup {}
    }
    Custom.LazyPopup {
        name: "firstBackVirtualWindow"
        secondary: false
        FirstBacngroundVirWindow {}
    }
    Place {
        id: gestures
        button: last.gestureButton
        GestureCtrlPopup {}
    }
    Place {
        id: remoteCode
        button: last.remoteButton
        onShownChanged: if (shown)
            Qt.callLater(sections.followFirewall)  // qmllint disable type
        RemoteCtrlPopup {}
    }
    Place {
        id: firewall
        button: last.remoteButton
        FirewallAllowPopup {}
    }
    Place {
        id: picture
        button: last.moreSettingButton
        MoreSettingPopup {}
    }
}
