pragma ComponentBehavior: Bound

import QtQuick
import KorIcon 1.0
import KorTS 1.0
import KorViews 1.0
import Webcam 1.0
import "../../custom"
import "../bottompopup"
import "../camera"
import "../popup"
import "../virtual_camera"

/// The round buttons for the modes that the active camera has.
Row {
    id: row

    /// The limits for the width of each button.
    property int maxWidth: 160
    property int minWidth: 90
    /// The bar has come out; until then no pop-up opens by itself.
    property bool coldStartPlayed: true
    /// The mode that the user has asked for and the camera hasn't confirmed yet: "deskView", "autoTrack" or none.
    property string pending: ""

    readonly property CameraKorva camera: Zeruzezera.camera
    readonly property bool host: camera !== null && !camera.supportPTZDrag
    readonly property bool inDeskView: camera?.deskViewMode ?? false
    readonly property bool following: camera?.autoTrackingMode ?? false
    /// The camera follows a person, or waits for one to be found or chosen.
    readonly property bool afterPerson: following || (camera !== null && (camera.trackNoFaceHint || camera.selectingPerson))

    /// A second click while the first one waits takes the mark away.
    function expect(mode) {
        pending = pending === "" ? mode : ""
    }
    function toggleTracking() {
        if (afterPerson)
            pending = ""
        else if (!modes.tracksGroup)
            expect("autoTrack")
        modes.toggleTracking()
    }
    function clickWhiteboard() {
        if (modes.smartWhiteboard)
            clickSmartWhiteboard()
        else
            Views.exitprivacyMsg.guard("whiteboard", modes.toggleWhiteboard)
    }
    function clickSmartWhiteboard() {
        if (effects.showVirtualCameraMessageBox())
            return
        if (camera.smartWhiteMode)
            return modes.leaveSmartWhiteboard()
        Views.exitprivacyMsg.guard("smartwhiteboard", () => {
            if (Previewer.state === PreviewRecordEnums.PreviewState.PreviewClosed)
                return Views.previewOpenMsg.open({ usageFuc: "smartwhiteboard" })
            effects.showVirtualCamera()
            modes.enterSmartWhiteboard()
        })
    }
    function toggleDeskView() {
        const entering = !inDeskView
        if (entering && host && Settings.enableHostDeckViewPop())
            return Views.firstHostDeskView.open()
        if (entering)
            expect("deskView")
        modes.toggleDeskView()
        if (entering && !host && Settings.enablePTZDeckViewPop())
            firstGimbalDeskView.open()
    }

    objectName: "modeButtons"
    enabled: camera !== null
    onCameraChanged: pending = ""
    onInDeskViewChanged: if (inDeskView) pending = ""
    onFollowingChanged: if (following) pending = ""

    component ModeButton: CustomPreviewButton {
        maxWidth: row.maxWidth
        minWidth: row.minWidth
    }

    CameraModes { id: modes }
    EffectChoices { id: effects }
    Timer {
        interval: 3500
        running: row.pending !== ""
        onTriggered: row.pending = ""
    }
    Connections {
        target: row.camera

        function onEnterVideoModeFailed(mode) {
            row.pending = ""
            if (mode === VideoModes.DeskViewFailed && row.inDeskView)
                modes.toggleDeskView()
        }
    }

    ModeButton {
        id: tracking
        objectName: row.host ? "autoFramingButton" : "trackingButton"
        type: CustomPreviewButton.Type.AITRACK
        enabled: !row.host || !row.camera?.forcedVertical
        txt: TS.korTr(row.host ? "mode_auto_framing" : "bottom_singletrack")
        normalPic: modes.tracksGroup ? KorIcon.iconAGrouptracking1 : KorIcon.iconASingletracking
        isWorking: modes.tracksGroup ? (row.camera?.autoFramingMode ?? false) && row.pending === ""
                                     : row.afterPerson || row.pending === "autoTrack"
        onClicked: Views.exitprivacyMsg.guard(modes.tracksGroup ? "autoframing" : "track", row.toggleTracking)

        modePopup: AiTrackPop {
            gap: tracking.popupGap
            onSelectAiTrackMode: tracking.clicked()
        }
    }
    ModeButton {
        id: whiteboard
        objectName: "whiteboardButton"
        type: VirtualCamInstall.supportVirtualCamera ? CustomPreviewButton.Type.WHITEBOARD : CustomPreviewButton.Type.NONE
        txt: TS.korTr(modes.smartWhiteboard ? "bottom_smartwhiteboard" : "bottom_whiteboard")
        normalPic: modes.smartWhiteboard ? KorIcon.iconAAiwhiteboard : KorIcon.iconWhiteboard
        isWorking: modes.showsWhiteboard && row.pending === ""
        onClicked: row.clickWhiteboard()

        modePopup: WhiteBoardPop {
            gap: whiteboard.popupGap
            onSelectWhiteBoardMode: whiteboard.clicked()
        }
    }
    ModeButton {
        objectName: "overheadButton"
        visible: row.camera?.can(Capability.OverheadShot) ?? false
        enabled: modes.landscape
        txt: TS.korTr("bottom_fupai")
        hint: enabled ? txt : TS.korTr("overhead_needs_landscape")
        normalPic: KorIcon.iconFupai
        isWorking: (row.camera?.overheadShotMode ?? false) && row.pending === ""
        onClicked: Views.exitprivacyMsg.guard("overheadShot", modes.toggleOverheadShot)
    }
    ModeButton {
        id: deskView

        readonly property bool onItsSide: (row.camera?.cameraRotate ?? 0) % 2 === 1

        objectName: "deskViewButton"
        type: row.host ? CustomPreviewButton.Type.DESKVIEW : CustomPreviewButton.Type.NONE
        enabled: !onItsSide && (modes.landscape || (row.inDeskView && !row.camera?.forcedVertical))
        txt: TS.korTr("bottom_smartfupai")
        hint: enabled ? txt : TS.korTr("bottom_smartfupai_disable")
        normalPic: KorIcon.iconZhinengfupai
        isWorking: row.coldStartPlayed && (row.inDeskView || row.pending === "deskView")
        onClicked: Views.exitprivacyMsg.guard("deskview", row.toggleDeskView)

        modePopup: DeskViewPop { gap: deskView.popupGap }

        LazyPopup {
            id: firstGimbalDeskView
            FirstPTZDeskViewTip {}
        }
    }
}
