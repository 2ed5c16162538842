import QtQuick
import QtQuick.Controls.Basic
import KorUI 1.0

Slider {
    id: slider

    property alias barColor: track.color
    property alias barEnableColor: filled.color
    property alias handleOutdotColor: knob.color
    property real handleBorderWidth: 1.5
    property color bgColor: KorUI.border03
    property color dotBordorColor: bgColor
    property bool hoverChangeSize: true
    /// The bar is filled up to the handle.
    property bool stateslider: false
    property bool hover: hovered
    /// The bar shows colour temperatures.
    property bool isTemperature: false
    /// A key moves the handle.
    property bool isMouseDragging: false

    padding: 0
    implicitHeight: 16
    opacity: enabled ? 1 : 0.5
    // Else the wheel scrolls the panel, also after a drag.
    wheelEnabled: visualFocus

    Keys.onPressed: event => {
        if (event.key === Qt.Key_Left || event.key === Qt.Key_Right)
            isMouseDragging = true
        event.accepted = false
    }
    Keys.onReleased: event => {
        if (!event.isAutoRepeat)
            isMouseDragging = false
        event.accepted = false
    }

    background: Rectangle {
        id: track
        y: (slider.height - height) / 2
        width: slider.width
        height: slider.hoverChangeSize && (slider.hovered || slider.pressed) ? 4 : 2
        radius: height / 2
        color: KorUI.isLightMode ? KorUI.block02 : KorUI.overlay02  // The light overlay is white, like the sheets.

        Image {
            anchors.fill: parent
            visible: slider.isTemperature
            source: slider.isTemperature ? "qrc:/image/images/temperature.png" : ""
        }
        Rectangle {
            id: filled
            anchors.left: parent.left
            width: slider.position * (slider.width - slider.handle.width) + slider.handle.width / 2
            height: parent.height
            radius: parent.radius
            visible: slider.stateslider
            color: KorUI.brandGreen
        }
    }
    handle: Rectangle {
        id: knob
        x: slider.visualPosition * (slider.width - width)
        y: (slider.height - height) / 2
        width: 12
        height: 12
        radius: 6
        color: KorUI.handle
        border { width: slider.handleBorderWidth; color: slider.visualFocus ? KorUI.brandGreen : slider.dotBordorColor }
    }
}
