pragma ComponentBehavior: Bound

import QtQuick
import QtQuick.Controls.Basic
import KorIcon 1.0
import KorUI 1.0
import "../../../custom"

/// A whole number with two arrows, which go on stepping while they are held. Its `text` is its name for screen readers.
AbstractButton {
    id: stepper

    property int value
    property int from
    property int to
    /// Stands behind the number.
    property string unit
    /// Milliseconds until a held arrow begins to repeat.
    property int holdDelay: Application.styleHints.mousePressAndHoldInterval

    /// The user asks for this value.
    signal stepped(int wanted)

    function canStep(by) {
        return value + by >= from && by < 0 || value + by <= to && by > 0
    }
    function step(by) {
        if (canStep(by))
            stepped(value + by)
    }

    implicitHeight: KorUI.heightStandardBtn
    focusPolicy: Qt.TabFocus
    Accessible.role: Accessible.SpinBox
    Accessible.name: text
    Keys.onUpPressed: step(1)
    Keys.onDownPressed: step(-1)

    component Arrow: MouseArea {
        id: arrow

        required property int by

        x: stepper.width - width
        width: 16
        height: stepper.height / 2
        opacity: stepper.canStep(by) ? 1 : 0.4
        pressAndHoldInterval: stepper.holdDelay
        onClicked: stepper.step(by)
        onPressAndHold: repeating.start()
        onPressedChanged: if (!pressed) repeating.stop()

        HoverHandler { id: pointer }
        Timer {
            id: repeating
            interval: 100
            repeat: true
            triggeredOnStart: true
            onTriggered: stepper.step(arrow.by)
        }
        KorIconText {
            x: 0
            y: arrow.by > 0 ? 2 : 0
            width: 12
            height: 12
            text: arrow.by > 0 ? KorIcon.iconXiangshang : KorIcon.iconXiangxia
            hovered: pointer.hovered
            colorNormal: KorUI.text03
            colorHover: KorUI.text01
        }
    }

    background: Rectangle {
        radius: 6
        color: KorUI.block01
        border { width: stepper.visualFocus ? 1 : 0; color: KorUI.brandGreen }
    }

    CustomText {
        x: 2
        width: parent.width - 18
        height: parent.height
        text: stepper.value + stepper.unit
        elide: Text.ElideNone
    }
    Arrow {
        objectName: "up"
        by: 1
    }
    Arrow {
        objectName: "down"
        y: height
        by: -1
    }
}
