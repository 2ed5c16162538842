import KorTS 1.0

/// The question before the camera restarts with low resolutions, or without them.
QuestionPop {
    /// What the user is switching to.
    property bool lowResolution: true

    titleStr: TS.korTr(lowResolution ? "pop_lowresolution_tit" : "pop_disenable_lowresolution_tit")
    description: TS.korTr(lowResolution ? "pop_lowresolution_des" : "pop_disenable_lowresolution_des")
}
