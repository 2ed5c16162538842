pragma ComponentBehavior: Bound

import QtQuick
import KorIcon 1.0
import KorTS 1.0
import KorUI 1.0
import KorViews 1.0
import Webcam 1.0
import "../camera"

/// The camera's modes in the toolbar. Unlike the bottom bar it doesn't ask about privacy mode.
Row {
    id: area

    readonly property CameraKorva camera: Zeruzezera.camera
    /// Its tracking and whiteboard buttons each stand for two modes.
    readonly property bool hasKinds: camera?.can(Capability.AutoFraming) ?? true
    readonly property bool host: camera !== null && !camera.supportPTZDrag
    // The buttons at which the toolbar places their pop-ups.
    readonly property alias trackingButton: tracking
    readonly property alias whiteboardButton: whiteboard
    readonly property alias deskViewButton: deskView

    /// A mode button was clicked: the toolbar closes its pop-ups.
    signal clicked()
    signal expandTracking()
    signal expandWhiteboard()
    signal expandDeskView()
    // What the user has to be told on the way to the smart whiteboard.
    signal virtualCameraMissing()
    signal cameraOccupied()
    /// The pointer has come over a button with this translation key as its tooltip; the key is empty when it leaves.
    signal hint(string key, Item item)

    /// For a kind of tracking that the user has chosen in its pop-up.
    function startTracking() {
        if (!modes.tracking)
            modes.toggleTracking()
    }

    function toggleSmartWhiteboard() {
        if (Settings.userUnInstallVcam || !VirtualCamInstall.lookForDevice())
            return virtualCameraMissing()
        if (camera.smartWhiteMode)
            return modes.leaveSmartWhiteboard()
        if (!Previewer.openVirtualCamera())
            return cameraOccupied()
        if (!Previewer.isVirtual)
            Views.explainVirtualCamera({ inToolbar: true })
        modes.enterSmartWhiteboard()
    }

    spacing: 8
    enabled: camera !== null

    component ModeButton: CustomButton {
        id: button

        /// The translation key of its name.
        required property string key
        /// That of its tooltip: its name, or why it doesn't do what it should.
        property string tip: key
        /// Its name in the usage statistics.
        required property string usage
        /// The name of its arrow in the usage statistics, if that has one.
        property string expansionUsage
        /// The translation key of the arrow's name.
        property string expansionKey: "choose_kind"
        /// An arrow above it opens a pop-up.
        property bool expands: expansionUsage !== ""

        signal toggle()
        signal expand()

        Accessible.name: TS.korTr(key)
        onTipChanged: if (pointer.hovered) area.hint(tip, button)
        onMouseClicked: {
            area.clicked()
            Zeruzezera.reportToolbarClickEvent(usage)
            toggle()
        }

        HoverHandler {
            id: pointer
            onHoveredChanged: area.hint(hovered ? button.tip : "", button)
        }
        CustomButton {
            objectName: "expand"
            anchors { horizontalCenter: parent.horizontalCenter; bottom: parent.top }
            width: parent.width
            height: 11
            radius: 4
            visible: button.expands
            imgtext: KorIcon.iconAArrowUpLine15
            imageW: 9
            imageH: 9
            iconDefColor: KorUI.text03
            Accessible.name: TS.korTr(button.expansionKey)
            onMouseClicked: {
                if (button.expansionUsage !== "")
                    Zeruzezera.reportToolbarClickEvent(button.expansionUsage)
                button.expand()
            }
        }
    }

    CameraModes { id: modes }

    ModeButton {
        id: tracking

        /// The camera has had its time to begin, but the user sees no picture here, and perhaps there is none.
        property bool waitsInVain: false

        objectName: "toolbarTracking"
        key: area.host ? "mode_auto_framing" : "moreset_key_autotrack"
        tip: area.camera?.trackNoFaceHint ? "track_no_face_detected"
             : waitsInVain && !checked ? "toolbar_tracking_waits" : key
        usage: !area.hasKinds ? "auto tracking" : modes.tracksGroup ? "auto framing" : "auto track"
        expansionUsage: area.hasKinds ? "expand track mode" : ""
        imgtext: modes.tracksGroup ? KorIcon.iconAGrouptracking1 : KorIcon.iconASingletracking
        checked: modes.tracking
        onMouseExited: waitsInVain = false
        onToggle: {
            modes.toggleTracking()
            start.restart()
        }
        onExpand: area.expandTracking()

        Timer {
            id: start
            interval: 3000
            onTriggered: tracking.waitsInVain = tracking.hovered
        }
    }
    ModeButton {
        id: whiteboard
        objectName: "toolbarWhiteboard"
        key: modes.smartWhiteboard ? "bottom_smartwhiteboard" : "bottom_whiteboard"
        usage: modes.smartWhiteboard ? "smart whiteboard" : "whiteboard"
        expands: area.hasKinds
        imgtext: modes.smartWhiteboard ? KorIcon.iconAAiwhiteboard : KorIcon.iconWhiteboard
        checked: modes.showsWhiteboard
        onToggle: modes.smartWhiteboard ? area.toggleSmartWhiteboard() : modes.toggleWhiteboard()
        onExpand: area.expandWhiteboard()
    }
    ModeButton {
        objectName: "toolbarOverhead"
        key: "bottom_fupai"
        tip: enabled ? key : "overhead_needs_landscape"
        usage: "fupai mode"
        visible: area.camera?.can(Capability.OverheadShot) ?? false
        enabled: modes.landscape
        imgtext: KorIcon.iconFupai
        checked: area.camera?.overheadShotMode ?? false
        onToggle: modes.toggleOverheadShot()
    }
    ModeButton {
        id: deskView
        objectName: "toolbarDeskView"
        key: "bottom_smartfupai"
        tip: enabled ? key : "bottom_smartfupai_disable"
        usage: "overhead shot"
        expansionUsage: area.host && checked ? "expand overhead shot" : ""
        expansionKey: "desk_view_vertical_correction"
        enabled: modes.landscape
        imgtext: KorIcon.iconZhinengfupai
        checked: area.camera?.deskViewMode ?? false
        onToggle: modes.toggleDeskView()
        onExpand: area.expandDeskView()
    }
}
