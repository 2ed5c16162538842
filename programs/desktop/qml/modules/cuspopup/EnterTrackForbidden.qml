import KorTS 1.0
import Webcam 1.0
import "../camera"
import "../popup"

/// Offers to end the mode that `usageFuc` names, and then opens an editor of areas.
QuestionPop {
    /// The editor: "angleSetting" or "forbidden".
    property string titleType: "forbidden"

    readonly property var obstacles: ({
        whiteboard: { name: "area_obstacle_whiteboard", end: () => modes.camera.whiteBoardMode && modes.toggleWhiteboard() },
        deskview: { name: "area_obstacle_deskview", end: () => modes.camera.deskViewMode && modes.toggleDeskView() },
        track: { name: "area_obstacle_tracking", end: () => modes.camera.exitTrackingMode() },
        smartwhiteboard: { name: "area_obstacle_smartwhiteboard", end: () => modes.leaveSmartWhiteboard() }
    })

    usageFuc: "track"
    titleStr: (titleType === "forbidden" ? TS.korTr("exit_%1_set_pause_area") : TS.korTr("exit_%1_set_tracking_angle"))
              .arg(TS.korTr(obstacles[usageFuc].name))
    okText: TS.korTr("pop_quit")
    onConfirmed: {
        obstacles[usageFuc].end()
        if (Previewer.state === PreviewRecordEnums.PreviewState.PreviewClosed)
            Previewer.openPreviewByUser()
        if (titleType === "forbidden")
            TrackForbiddenAreaSurface.enterSettingPage = true
        else
            TrackAreaSurface.enterSettingPage = true
    }

    CameraModes { id: modes }
}
