import KorTS 1.0
import Webcam 1.0

/// The tile of the standard blur, or of the strong one.
EffectTile {
    required property EffectChoices choices
    /// The tile stands for the strong blur.
    property bool pro: false

    readonly property bool usable: !pro || BackgroundBlur.bokehEnabled
    readonly property int mode: pro ? choices.proBlur : choices.standardBlur
    /// The standard blur takes the place of a strong one that this computer can't run.
    readonly property bool standsIn: !pro && !BackgroundBlur.bokehEnabled

    objectName: pro ? "proBlurTile" : "blurTile"
    text: TS.korTr(pro ? "bokeh_tooltip" : "blur_tooltip")
    hint: pro ? TS.korTr(BackgroundBlur.bokehToolTip) : text
    source: "qrc:/image/images/" + (!pro ? "blurred.png" : usable ? "blurredPro.png" : "NoblurredPro.jpg")
    chosen: Previewer.effectsSeen && (VirtualZeruzezera.isBlurred || VirtualZeruzezera.pauseBlurred)
            && (VirtualZeruzezera.blurredMode === mode || standsIn)
    resting: VirtualZeruzezera.pauseBlurred || !usable
    onClicked: pro ? choices.chooseProBlur() : choices.chooseBlur()
}
