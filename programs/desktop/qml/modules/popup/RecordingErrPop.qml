import KorTS 1.0

/// Why a recording has failed.
NoticePop {
    /// A translation key.
    property string reason

    titleStr: TS.korTr(reason)
}
