import KorTS 1.0

/// The camera has found its gimbal blocked.
NoticePop {
    titleStr: TS.korTr("gimbal_self_check_fail")
    description: TS.korTr("gimbal_self_check_fail_content")
    okText: TS.korTr("pop_got_it")
}
