import QtQuick
import KorViews 1.0
import Webcam 1.0

/// The rules of the active camera's mode buttons, which the bottom bar and the toolbar share. None of them asks
/// about privacy mode.
QtObject {
    readonly property CameraKorva camera: Zeruzezera.camera

    /// The tracking button of this camera frames a group instead of following one person.
    readonly property bool tracksGroup: camera !== null && camera.can(Capability.AutoFraming)
                                        && (!camera.supportPTZDrag || camera.defaultTrackMode !== VideoModes.OnePerson)
    readonly property bool tracking: camera !== null && (camera.autoTrackingMode || camera.autoFramingMode)
    /// The whiteboard button of this camera stands for the smart whiteboard.
    readonly property bool smartWhiteboard: camera !== null && camera.defaultWhiteBoardMode !== 0
    /// The camera is in the mode that the whiteboard button stands for.
    readonly property bool showsWhiteboard: camera !== null && (smartWhiteboard ? camera.smartWhiteMode : camera.whiteBoardMode)
    /// The picture may be turned down to the desk only while it is a landscape one.
    readonly property bool landscape: camera !== null && !camera.forcedVertical && !Previewer.isVerticalResolution

    function toggleTracking() {
        if (tracksGroup)
            camera.autoFramingClicked(CameraKorva.App)
        else
            camera.autoTrackClicked(CameraKorva.App)
    }
    function toggleWhiteboard() {
        camera.whiteBoardClicked(CameraKorva.App)
    }
    function enterSmartWhiteboard() {
        SmartVideo.smartWhiteBoardClicked(true)
    }
    function leaveSmartWhiteboard() {
        SmartVideo.isSmartboard = false
        SmartVideo.smartWhiteBoardClicked(false)
    }
    function toggleOverheadShot() {
        camera.overheadShotClicked(CameraKorva.App)
    }
    function toggleDeskView() {
        camera.deskViewClicked(CameraKorva.App)
        Views.hdrtimer.vzt3HdrEnabled = false
        Views.hdrtimer.restart()
    }
}
