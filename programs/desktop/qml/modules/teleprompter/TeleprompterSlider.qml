import "../camera"

/// A whole number on a sheet of settings.
ValueSlider {
    width: parent.width
    height: 54
    setRecHeight: 32
    stepSize: 1
}
