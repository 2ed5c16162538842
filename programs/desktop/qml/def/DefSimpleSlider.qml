import QtQuick
import QtQuick.Controls.Basic
import KorUI 1.0
import "../custom"

/// A slider with its value as a whole number.
Item {
    id: row

    property real minValue: 0
    property real maxValue: 100
    property real curValue: 45
    property real sliderWidth: 164
    property string suffix: ""

    signal valueChanged(double value)

    implicitWidth: sliderWidth + 12 + 56
    implicitHeight: 24

    Slider {
        id: slider
        anchors { left: parent.left; verticalCenter: parent.verticalCenter }
        width: row.sliderWidth
        height: 16
        padding: 0
        from: row.minValue
        to: row.maxValue
        value: row.curValue
        onValueChanged: row.valueChanged(value)

        background: Rectangle {
            y: (slider.height - height) / 2
            width: slider.width
            height: 2
            radius: 11
            color: KorUI.overlay02
        }
        handle: Rectangle {
            x: slider.visualPosition * (slider.width - width)
            y: (slider.height - height) / 2
            width: 12
            height: 12
            radius: 6
            color: KorUI.brandGreen

            Rectangle {
                anchors.centerIn: parent
                width: 3
                height: 3
                radius: 1.5
                color: KorUI.bg03
            }
        }
    }
    Rectangle {
        anchors { right: parent.right; verticalCenter: parent.verticalCenter }
        width: 56
        height: 24
        radius: 4
        color: KorUI.overlay02

        CustomText {
            anchors.fill: parent
            text: Math.round(slider.value) + row.suffix
            colorNormal: KorUI.text02
        }
    }
}
