import QtQuick
import KorUI 1.0
import "../../def"

/// A slider with a number to type over, for a value that lives elsewhere: it shows `actual`, and asks for another.
DefSlider {
    /// The value as it is now.
    property real actual: 0
    /// The number shown is the value times this, with so many decimals.
    property real shownFactor: 1
    property int decimals: 0

    /// The value lies within the range.
    signal wanted(real value)

    function ask(next) {
        wanted(Math.max(from, Math.min(next, to)))
        // What was refused or rounded doesn't stay on the screen.
        value = Qt.binding(() => actual)
        updateInputText()
    }

    value: actual
    valueText: (actual * shownFactor).toFixed(decimals)
    statelider: true
    sliderBgColor: KorUI.brandGreen
    Accessible.role: Accessible.Slider
    Accessible.name: labelText
    onMoved: ask(value)
    onConfirm: Number.isNaN(Number(outValue)) ? updateInputText() : ask(Number(outValue) / shownFactor)
    onAddPressAndHold: ask(actual + stepSize)
    onReducePressAndHold: ask(actual - stepSize)
}
