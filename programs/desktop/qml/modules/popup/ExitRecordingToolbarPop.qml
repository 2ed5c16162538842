import KorTS 1.0

/// Asks before the switch to the toolbar ends a recording.
QuestionPop {
    titleStr: TS.korTr("recording_toolbar_end_sure_ switch")
    okText: TS.korTr("Confirm")
}
