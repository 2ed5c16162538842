import KorTS 1.0
import Webcam 1.0
import "../popup"

/// A camera has either pause areas or horizontal correction: this asks before one takes the other's place.
QuestionPop {
    /// The user wants the pause areas; otherwise horizontal correction.
    property bool wantsAreas: true

    titleStr: wantsAreas ? TS.korTr("hc_active_paruse_track_suspend") : TS.korTr("paruse_track_active_hc_suspends")
    onConfirmed: {
        // What goes off goes first.
        if (wantsAreas)
            Zeruzezera.camera.horizontalCorrectionChecked = false
        TrackForbiddenAreaSurface.enableForbiddenArea = wantsAreas
        Zeruzezera.camera.horizontalCorrectionChecked = !wantsAreas
    }
}
