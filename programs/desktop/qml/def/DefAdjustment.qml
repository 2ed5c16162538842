import QtQuick
import KorIcon 1.0
import KorTS 1.0
import KorUI 1.0
import "../custom"

/// A value between a plus and a minus; the wheel and dragging over the value work like the two.
Rectangle {
    id: control

    property var value
    property string valueText
    property string outValue
    property bool isActive: true
    property alias isShutter: field.isShutter
    property alias inputUnit: field.unit
    property alias validator: field.validator
    /// Limits; 0 is none.
    property double minValue: 0
    property double maxValue: 0
    property alias dragging: drag.pressed
    readonly property bool canAdd: maxValue === 0 || unset || Number(value) < maxValue
    readonly property bool canReduce: minValue === 0 || unset || Number(value) > minValue
    readonly property bool unset: value === undefined || value === null || value === ""

    signal addPressAndHold()
    signal reducePressAndHold()
    signal confirm()

    function updateInputText() {
        field.refresh()
    }
    function stopAllOperations() {
        add.stop()
        reduce.stop()
    }

    implicitWidth: 40
    implicitHeight: 120
    radius: width / 2
    enabled: isActive
    color: KorUI.block01
    border { width: 1; color: KorUI.border01 }

    // One click is one step; a button that is held steps every 100 ms. At its limit it is drawn disabled, but stays
    // enabled for its tooltip.
    component Step: CustomButton {
        id: step
        property bool allowed: true
        property string limitText
        signal stepped()

        function stop() { repeat.stop() }

        anchors.horizontalCenter: parent.horizontalCenter
        width: 32
        height: 32
        bgRadius: 16
        bgColorHover: allowed ? KorUI.block02 : "transparent"
        bgColorDisable: "transparent"
        showInco: true
        picW: 16
        picH: 16
        iconColor: allowed ? KorUI.text02 : KorUI.text06
        iconColorDisable: KorUI.text06
        onClicked: if (allowed) stepped()
        onPressAndHold: {
            if (!allowed)
                return
            stepped()
            repeat.start()
        }
        onPressedChanged: if (!pressed) repeat.stop()

        Timer {
            id: repeat
            interval: 100
            repeat: true
            onTriggered: step.stepped()
        }
        CustomToolTip {
            visible: step.hovered && !step.allowed && text !== ""
            text: step.limitText
        }
    }

    Step {
        id: add
        y: 4
        pictext: KorIcon.iconAmplify
        Accessible.name: TS.korTr("ptz_zoom_in")
        allowed: control.canAdd
        limitText: control.maxValue === 0 ? "" : TS.korTr("zoom_max_value%1").replace("%1", control.maxValue)
        onStepped: control.addPressAndHold()
    }
    CustomZoomButton {
        id: field
        y: 38
        width: 40
        height: 44
        defaultColor: "transparent"
        txt: control.valueText
        onConfirm: value => {
            control.outValue = value
            control.confirm()
        }

        MouseArea {
            id: drag
            property real lastY: 0
            property real turned: 0

            anchors.fill: parent
            cursorShape: Qt.SizeVerCursor
            onPressed: mouse => lastY = mouse.y
            onPositionChanged: mouse => {
                if (mouse.y < lastY)
                    control.addPressAndHold()
                else if (mouse.y > lastY)
                    control.reducePressAndHold()
                lastY = mouse.y
            }
            onDoubleClicked: {
                field.input.forceActiveFocus()
                field.input.selectAll()
            }
            onWheel: wheel => {
                turned += wheel.angleDelta.y
                for (; turned >= 120; turned -= 120)
                    control.addPressAndHold()
                for (; turned <= -120; turned += 120)
                    control.reducePressAndHold()
            }
        }
    }
    Step {
        id: reduce
        y: 84
        pictext: KorIcon.iconReduce
        Accessible.name: TS.korTr("ptz_zoom_out")
        allowed: control.canReduce
        limitText: control.minValue === 0 ? "" : TS.korTr("zoom_min_value%1").replace("%1", control.minValue)
        onStepped: control.reducePressAndHold()
    }
}
