import "../../custom"

/// A radio button for a setting of the camera. It shows `current`, also after a click that the camera refused.
CustomRadioButton {
    id: option

    /// The camera has this setting now.
    property bool current: false

    signal chosen()

    autoExclusive: false
    checked: current
    onClicked: {
        chosen()
        checked = Qt.binding(() => option.current)
    }
}
