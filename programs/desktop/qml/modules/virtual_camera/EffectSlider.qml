import "../camera"

/// The strength of an effect, in whole numbers up to 100.
ValueSlider {
    /// The user asks for this strength.
    signal chosen(int strength)

    implicitHeight: 52
    setRecHeight: 30
    from: 0
    to: 100
    stepSize: 1
    onWanted: value => chosen(Math.round(value))
}
