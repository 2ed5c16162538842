pragma ComponentBehavior: Bound

import KorViews 1.0
import Webcam 1.0
import "../../custom"
import "../cuspopup"

/// The way into both editors: it opens one, or first asks the user about what stands in its way.
LazyPopup {
    readonly property CameraKorva camera: Zeruzezera.camera

    function openTrackingAngles() {
        Views.exitprivacyMsg.guard("track_angle", () => enter(TrackAreaSurface, "angleSetting", "trackRegion"))
    }
    function openPauseAreas() {
        wherePauseAreasWork(() => enter(TrackForbiddenAreaSurface, "forbidden", "trackForbodden"))
    }
    /// Leaves the camera's mode alone.
    function openPauseAreasDirectly() {
        wherePauseAreasWork(() => enterWithPicture(TrackForbiddenAreaSurface, "trackForbodden"))
    }

    function wherePauseAreasWork(action) {
        const next = () => Views.exitprivacyMsg.guard("track_area", action)
        // In 4K the camera suspends horizontal correction by itself.
        if (camera.horizontalCorrectionChecked && !Previewer.is4k)
            Views.trackForbiddenAreaHCPopup.open({ wantsAreas: true, next })
        else
            next()
    }
    function enter(editor, titleType, previewUsage) {
        const mode = modeInTheWay()
        if (mode !== "")
            open({ titleType, usageFuc: mode })
        else
            enterWithPicture(editor, previewUsage)
    }
    function enterWithPicture(editor, previewUsage) {
        const states = PreviewRecordEnums.PreviewState
        if (Previewer.state === states.PreviewClosed)
            Views.previewOpenMsg.open({ usageFuc: previewUsage })
        else if (Previewer.state === states.PreviewOccupied)
            Views.previewOpenMsg.open({ usageFuc: "videoOccupy" })
        else
            editor.enterSettingPage = true
    }
    /// What turns the camera by itself; empty when nothing does.
    function modeInTheWay() {
        return camera.whiteBoardMode ? "whiteboard"
             : camera.deskViewMode ? "deskview"
             : camera.autoFramingMode || camera.autoTrackingMode ? "track"
             : camera.smartWhiteMode ? "smartwhiteboard" : ""
    }

    EnterTrackForbidden {}
}
