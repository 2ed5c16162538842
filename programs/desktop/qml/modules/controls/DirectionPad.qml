pragma ComponentBehavior: Bound

import QtQuick
import QtQuick.Controls.Basic
import KorIcon 1.0
import KorTS 1.0
import KorUI 1.0
import "../../custom"

/// Turns the gimbal: a step for a click on an arrow, and for as long as an arrow is held or the dot is pulled aside.
/// Whatever ends the hold, hiding or disabling the pad too, stops the gimbal.
Rectangle {
    id: pad

    /// From -1 to 1, x to the right and y upwards.
    readonly property point speed: !visible || !enabled || actions.interrupted ? Qt.point(0, 0)
                                   : grip.pressed ? Qt.point(speedAt(grip.offset.x), -speedAt(grip.offset.y))
                                   : Qt.point(held.x / 2, held.y / 2)
    readonly property bool dragging: grip.pressed || held.x !== 0 || held.y !== 0
    /// The direction of the arrow that is being held.
    property point held

    function speedAt(offset) {
        const size = Math.abs(offset)
        return Math.sign(offset) * (size < 15 ? 0 : size <= radius / 2 ? 0.5 : 1)
    }

    implicitWidth: 120
    implicitHeight: implicitWidth
    radius: width / 2
    color: KorUI.block01
    border { width: 1; color: KorUI.border01 }
    onSpeedChanged: actions.turn(speed.x, speed.y)

    PtzActions {
        id: actions
        held: pad.dragging
    }

    Repeater {
        model: [{ name: "moreset_key_top", x: 0, y: 1, turn: 0 }, { name: "moreset_key_right", x: 1, y: 0, turn: 90 },
                { name: "moreset_key_down", x: 0, y: -1, turn: 180 }, { name: "moreset_key_left", x: -1, y: 0, turn: 270 }]

        AbstractButton {
            id: arrow
            required property var modelData

            x: pad.radius + modelData.x * 40 - width / 2
            y: pad.radius - modelData.y * 40 - height / 2
            width: 48
            height: 40
            rotation: modelData.turn
            hoverEnabled: true
            focusPolicy: Qt.TabFocus
            Accessible.name: TS.korTr(modelData.name)
            onClicked: if (!hold.reached) actions.step(modelData.x * 0.4, modelData.y * 0.4)
            onPressed: hold.reached = false
            onPressedChanged: if (!pressed) pad.held = Qt.point(0, 0)

            Timer {
                id: hold
                property bool reached: false

                interval: 250
                running: arrow.pressed
                onTriggered: {
                    reached = true
                    pad.held = Qt.point(arrow.modelData.x, arrow.modelData.y)
                }
            }
            Rectangle {
                anchors.centerIn: parent
                width: 30
                height: 30
                radius: 15
                visible: arrow.enabled && (arrow.hovered || arrow.pressed || arrow.visualFocus)
                color: arrow.pressed ? KorUI.block03 : KorUI.block02
            }
            KorIconText {
                anchors.centerIn: parent
                width: 12
                height: 12
                text: KorIcon.iconAArrowUpLine15
                colorNormal: arrow.pressed ? KorUI.brandText : KorUI.text02
                colorDisable: KorUI.text06
            }
        }
    }

    Rectangle {
        id: dot
        readonly property real reach: pad.radius - radius - 2
        readonly property real share: Math.min(1, reach / Math.max(Math.hypot(grip.offset.x, grip.offset.y), 1))

        x: pad.radius - radius + grip.offset.x * share
        y: pad.radius - radius + grip.offset.y * share
        width: 40
        height: 40
        radius: 20
        opacity: enabled ? 1 : 0.4
        color: KorUI.joystick
        border { width: 1; color: grip.pressed ? KorUI.brandGreen : KorUI.border02 }
    }
    MouseArea {
        id: grip
        objectName: "padDot"

        property point start
        property point offset

        anchors.centerIn: parent
        width: dot.width
        height: dot.height
        preventStealing: true
        cursorShape: pressed ? Qt.ClosedHandCursor : Qt.OpenHandCursor
        onPressed: mouse => start = Qt.point(mouse.x, mouse.y)
        onPositionChanged: mouse => offset = Qt.point(mouse.x - start.x, mouse.y - start.y)
        onPressedChanged: offset = Qt.point(0, 0)
    }
}
