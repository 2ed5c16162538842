import KorTS 1.0
import Webcam 1.0

/// The strength of the blur that is in use; hidden without one.
EffectSlider {
    required property EffectChoices choices

    readonly property bool standard: VirtualZeruzezera.blurredMode === choices.standardBlur

    objectName: "blurSlider"
    visible: choices.blurShows
    labelText: TS.korTr("right_img_blur_degree")
    from: 1
    inputUnit: "%"
    actual: standard ? VirtualZeruzezera.blurRadius : VirtualZeruzezera.blurRadiusPro
    onChosen: strength => VirtualZeruzezera[standard ? "blurRadius" : "blurRadiusPro"] = strength
}
