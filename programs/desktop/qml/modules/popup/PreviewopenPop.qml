import KorTS 1.0

/// Says that a feature needs the preview, which is closed or has no picture.
NoticePop {
    /// What the user wanted: one of the keys of `titles`.
    property string usageFuc: "smartwhiteboard"
    readonly property var titles: ({
        smartwhiteboard: "pop_smartwhiteboard_open_Pre",
        trackForbodden: "on_preview_set_pta",
        videoOccupy: "pop_video_occupy_open_pre",
        trackRegion: "pop_track_region_open_pre"
    })

    titleStr: TS.korTr(titles[usageFuc])
}
