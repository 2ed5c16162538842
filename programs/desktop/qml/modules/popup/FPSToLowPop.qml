import KorTS 1.0
import Webcam 1.0

/// The effects make the picture stutter.
NoticePop {
    titleStr: TS.korTr("video_stutter_rec_switch")
    checkboxVisible: true
    checkboxStr: TS.korTr("pop_no_remain")
    tipImgVis: false
    onNameToggle: checkboxChecked = !checkboxChecked
    onAboutToShow: checkboxChecked = false
    onOkClicked: if (checkboxChecked) Settings.setIgnoreFPSToLowTip()
}
