import KorTS 1.0
import Webcam 1.0
import "../popup"

/// What the benchmark has found this computer too slow for.
NoticePop {
    titleStr: TS.korTr(BackgroundBlur.supportBokeh ? "amd_not_support_4k_bokeh_desc" : "amd_not_support_bokeh_desc")
}
