import QtQuick
import KorUI 1.0
import "../../def"

/// A picture setting as a slider. It always comes to rest where the camera is, also when that refused.
/// Its user answers confirm() with ask(), since only it knows what a typed text means.
DefSlider {
    /// What the camera has.
    required property real actual
    /// A held arrow goes step by step. Turn this off to answer addPressAndHold() and reducePressAndHold() otherwise.
    property bool stepsWhileHeld: true

    signal wanted(real value)

    function ask(newValue) {
        if (!isNaN(newValue))
            wanted(Math.max(from, Math.min(newValue, to)))
        value = Qt.binding(() => actual)
        updateInputText()
    }

    width: parent.width
    implicitHeight: 58
    setRecHeight: 34
    value: actual
    valueText: actual
    statelider: !isTemperature
    sliderBgColor: KorUI.brandGreen
    Accessible.name: labelText
    onMoved: ask(value)
    onMoveList: ask(Number(outValue))
    onAddPressAndHold: if (stepsWhileHeld) ask(actual + stepSize)
    onReducePressAndHold: if (stepsWhileHeld) ask(actual - stepSize)
}
