pragma ComponentBehavior: Bound

import QtQuick
import KorTS 1.0
import KorUI 1.0
import Webcam 1.0
import "../custom"
import "../modules/camera"
import "../modules/popup"

/// The pop-ups of the active camera, and the signals that open them.
Item {
    id: feature

    readonly property CameraKorva camera: Zeruzezera.camera
    /// A camera with a gimbal can't keep the whole bodies of a group in its picture.
    readonly property bool framesGroup: camera !== null && camera.supportPTZDrag && camera.autoFramingMode
    /// What the user asks for by tapping the camera, by the number that the camera reports. It does so by itself, but
    /// for privacy mode.
    readonly property var taps: ({
        1: { usage: "track", action: modes.toggleTracking },
        2: { usage: "PTZReturn", action: () => PtzZeruzezera.resetPTZ() },
        7: { usage: "PTZ_Move" }
    })

    onFramesGroupChanged: {
        if (framesGroup && camera.aiZoomChecked && camera.compositionType === CameraSwitches.WholeBody)
            camera.compositionType = CameraSwitches.HalfBody
    }

    CameraModes { id: modes }

    Connections {
        target: Zeruzezera

        function onCameraInitFailedChanged() { connectionFailure.setShown(Zeruzezera.cameraInitFailed) }
        function onCameraChanged() {
            hostexitprivacyMsg.close()
            if (Zeruzezera.camera)
                return
            moreGesturePop.close()
            trackingAreaLeft.close()
        }
    }
    Connections {
        target: feature.camera

        function onTrackingAreaExceeded() { trackingAreaLeft.openInFront() }
        function onEnterVideoModeFailed(mode) {
            mode === VideoModes.WhiteBoardFailed ? whiteboardFailure.openInFront() : deskViewFailure.openInFront()
        }
        function onPtzCheckResultFailedToast() { gimbalFailure.open() }
        function onPopupPrivacyConfirmation(index) {
            exitprivacyMsg.guard("PTZ_Preset", () => PresetSceneManager.use(index))
        }
        function onCameraClickedChanged() {
            const tap = feature.taps[feature.camera.cameraClicked]
            if (tap && feature.camera.privacyModeChecked)
                exitprivacyMsg.guard(tap.usage, tap.action)
        }
        function onPrivacyModeChanged() {
            if (feature.camera.privacyModeChecked)
                return
            exitprivacyMsg.close()
            hostexitprivacyMsg.close()
        }
    }
    Connections {
        target: TrackAreaSurface

        function onStatusExceptionChanged() { trackingAreaLeft.open() }
    }

    PrivacyGate {
        id: exitprivacyMsg
        name: "exitprivacyMsg"
    }
    LazyPopup {
        id: hostexitprivacyMsg
        name: "hostexitprivacyMsg"
        HostexitprivacyPop {}
    }
    LazyPopup {
        name: "exitSmartFramingPop"
        ExitSmartFramingPop {}
    }
    LazyPopup {
        name: "allowMultiAppAccess"
        AllowMultiAppAccessPop {}
    }
    LazyPopup {
        id: moreGesturePop
        name: "moreGesturePop"

        DefMoreGesture {
            x: KorUI.mirroredX(feature.width - width - 52, width, feature.width)
            y: 129
        }
    }
    LazyPopup {
        id: connectionFailure
        ConnectionAbnormalPop {}
    }
    LazyPopup {
        id: gimbalFailure
        PTZSelfCheckFailedPop {}
    }
    LazyPopup {
        id: whiteboardFailure
        WhiteboardModeErrPop {}
    }
    LazyPopup {
        id: deskViewFailure
        DeskviewModeErrPop {}
    }
    LazyPopup {
        name: "firstHostDeskView"
        FirstHostDeskViewPopup {}
    }
    LazyPopup {
        id: trackingAreaLeft

        NoticePop {
            titleStr: TS.korTr("tracking_area_exceeded_title")
            description: TS.korTr("tracking_area_exceeded_content")
            okText: TS.korTr("ok.i.known")
        }
    }
}
