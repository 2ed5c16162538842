import KorTS 1.0

/// The camera has found no whiteboard.
NoticePop {
    titleStr: TS.korTr("pop_enterWhiteboard_error")
}
