import KorTS 1.0

/// Tells the user of a host camera to open its cover for what `usageFuc` names.
NoticePop {
    readonly property var titles: ({
        track: "pop_sigletrack_host_privacy",
        whiteboard: "pop_whiteboard_host_privacy",
        deskview: "pop_smartfupai_host_privacy",
        autoframing: "pop_autoframe_host_privacy",
        smartwhiteboard: "pop_smartwhiteboard_host_privacy",
        PTZ_Preset: "pop_hostReturn_privacy",
        PTZ_Move: "pop_hostReturn_privacy",
        PTZ_Clicked: "pop_hostReturn_privacy",
        PTZReturn: "pop_hostReturn_privacy",
        backgroundreplacement: "pop_back_host_privacy",
        backgroundblur: "pop_blurred_host_privacy",
        ai_recording: "pop_airecording_host_privacy"
    })

    titleStr: TS.korTr(titles[usageFuc] ?? "privacy_mode_title")
    hostDevice: true
    animatedSource: "qrc:/image/images/privacymode/privacy_host_open.gif"
}
