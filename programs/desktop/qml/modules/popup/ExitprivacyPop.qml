import KorTS 1.0
import Webcam 1.0

/// Offers to leave privacy mode for what `usageFuc` names.
QuestionPop {
    /// The blur of the usage "backgroundblur".
    property int blurMode: -1

    readonly property var titles: ({
        track: "pop_sigletrack_gimba_privacy",
        track_angle: "pop_track_angle_gimba_privacy",
        whiteboard: "pop_whiteboard_gimba_privacy",
        deskview: "pop_smartfupai_gimba_privacy",
        autoframing: "pop_autoframe_gimba_privacy",
        smartwhiteboard: "pop_smartwhiteboard_gimba_privacy",
        PTZ_Preset: "pop_ptz_gimbal_privacy",
        PTZ_Move: "pop_ptz_gimbal_privacy",
        PTZ_Clicked: "pop_ptz_gimbal_privacy",
        backgroundreplacement: "pop_back_gimba_privacy",
        backgroundblur: blurMode === 0 ? "pop_blurred_gimbal_privacy" : "pop_bokeh_gimbal_privacy",
        PTZReturn: "pop_ptzReturn_gimbal_privacy",
        track_area: "set_pta_exit_privacy_mode",
        capture: "pop_capture_exit_privacy",
        record: "pop_record_exit_privacy",
        remote: "pop_remote_exit_privacy",
        ai_recording: "pop_airecording_exit_privacy"
    })

    titleStr: TS.korTr(titles[usageFuc] ?? "privacy_mode_title")
    // Its cover may need the user's hand.
    description: Zeruzezera.camera?.isHostCamera ? TS.korTr("privacy_mode_by_hand") : ""
    okText: TS.korTr("pop_quit")
}
