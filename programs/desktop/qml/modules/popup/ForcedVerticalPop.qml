import KorTS 1.0

/// The camera's firmware can't roll its picture.
NoticePop {
    titleStr: TS.korTr("firmware_too_old_for_roll")
}
