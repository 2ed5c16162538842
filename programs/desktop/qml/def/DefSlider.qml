import QtQuick
import KorIcon 1.0
import KorUI 1.0
import "../custom"

/// A parameter: its label, its value to type over or to step, and a slider.
Item {
    id: control

    property string labelText
    property alias labelFont: label.font
    property bool labelVisible: true
    property color labelColor: enabled ? KorUI.text01 : KorUI.text04
    property alias value: slider.value
    property alias from: slider.from
    property alias to: slider.to
    property alias stepSize: slider.stepSize
    /// What the field beside the label shows.
    property var valueText: ""
    /// What the user asks for, in the handlers of confirm and moveList.
    property string outValue: ""
    /// Whether the user may change the value.
    property bool isActive: true
    /// The field writes 30 as 1/30.
    property alias isShutter: field.isShutter
    property alias inputUnit: field.unit
    property alias validator: field.validator
    /// A wider field, for longer numbers.
    property bool widthSetRec: false
    /// The bar shows colour temperatures.
    property alias isTemperature: slider.isTemperature
    /// The bar is filled up to the handle, with sliderBgColor.
    property alias statelider: slider.stateslider
    /// The value is an entry of a list: a step emits moveList instead of confirm.
    property bool isMoveList: false
    property int sliderWidth: width
    property color sliderBgColor: KorUI.select
    /// The line above the slider, with the label and the field.
    property bool sliderRecVis: true
    property real sliderRecSpacing: 8
    /// The field.
    property bool setRecVisible: true
    property real setRecHeight: 44
    /// The tooltip of a help glyph, which helpVisible shows.
    property string helpText: ""
    property bool helpVisible: false
    /// A glyph at the line's end, which imageVisible shows. A click on it emits clickedResetImage.
    property string imageText: KorIcon.iconZhongzhi1
    property bool imageVisible: false
    property color imageColor: KorUI.text03
    property color imageHoverColor: KorUI.text01
    /// Where showDefaultMarker puts a dot on the bar.
    property real defaultValue: -1
    property bool showDefaultMarker: false
    /// The arrows beside the field. The control shows them itself while the pointer is near.
    property bool showAdjustButtons: false

    readonly property bool near: field.hover || slider.hovered || arrows.hovered

    signal moved()
    signal confirm()
    signal moveList()
    signal addPressAndHold()
    signal reducePressAndHold()
    signal clickedResetImage()

    function updateInputText() {
        field.refresh()
    }
    function step(direction) {
        const next = Math.max(from, Math.min(value + direction * stepSize, to))
        // Without the dust that sums of fractions leave behind.
        outValue = Number((stepSize === 0.01 ? next * 100 : next).toFixed(6))
        isMoveList ? moveList() : confirm()
    }

    implicitWidth: 264
    implicitHeight: 64

    Keys.onUpPressed: event => showAdjustButtons ? step(1) : event.accepted = false
    Keys.onDownPressed: event => showAdjustButtons ? step(-1) : event.accepted = false

    onNearChanged: {
        if (!near) {
            leave.start()
            return
        }
        leave.stop()
        if (showAdjustButtons || !isActive)
            return
        showAdjustButtons = true
        // The pointer may pass by while the user types, here or elsewhere.
        const focused = Window.activeFocusItem
        if (!(focused instanceof TextInput || focused instanceof TextEdit))
            forceActiveFocus()
    }
    Timer {
        id: leave
        interval: 150
        onTriggered: control.showAdjustButtons = false
    }

    Item {
        id: head
        width: parent.width
        height: control.sliderRecVis ? control.setRecHeight : 0
        visible: control.sliderRecVis

        CustomText {
            id: label
            anchors.left: parent.left
            width: Math.min(Math.ceil(implicitWidth),
                            parent.width - tail.width - control.sliderRecSpacing - (control.helpVisible ? 18 : 0))
            height: parent.height
            visible: control.labelVisible
            text: control.labelText
            font.pixelSize: 13
            horizontalAlignment: Text.AlignLeft
            colorNormal: control.labelColor
            colorDisable: control.labelColor
            truncatedToolTipEnabled: true
        }
        KorIconText {
            anchors { left: label.right; leftMargin: 4; verticalCenter: parent.verticalCenter }
            width: 14
            height: 14
            visible: control.helpVisible
            text: KorIcon.iconBangzhu1
            colorNormal: KorUI.text03

            HoverHandler { id: help }
            CustomToolTip {
                visible: help.hovered && text !== ""
                text: control.helpText
            }
        }
        Row {
            id: tail
            anchors { right: parent.right; verticalCenter: parent.verticalCenter }
            spacing: control.sliderRecSpacing

            CustomContextButton {
                id: field
                width: control.widthSetRec || control.isTemperature || control.isMoveList ? 64 : 52
                height: 26
                anchors.verticalCenter: parent.verticalCenter
                visible: control.setRecVisible
                enabled: control.isActive
                txt: control.valueText
                rightExtraMargin: control.showAdjustButtons ? 12 : 0
                onConfirm: value => {
                    control.outValue = value
                    control.confirm()
                }

                component Arrow: CustomButton {
                    id: arrow
                    signal held()

                    width: 12
                    height: 10
                    focusPolicy: Qt.NoFocus
                    showInco: true
                    picW: 10
                    picH: 10
                    iconColor: KorUI.text03
                    iconColorHover: KorUI.text01
                    onPressAndHold: repeat.start()
                    onPressedChanged: if (!pressed) repeat.stop()

                    HoverHandler { cursorShape: Qt.ArrowCursor }
                    Timer {
                        id: repeat
                        interval: 100
                        repeat: true
                        onTriggered: arrow.held()
                    }
                }

                Column {
                    id: arrows
                    readonly property bool hovered: up.hovered || down.hovered

                    anchors { right: parent.right; rightMargin: 2; verticalCenter: parent.verticalCenter }
                    visible: control.showAdjustButtons || opacity > 0
                    opacity: control.showAdjustButtons ? 1 : 0

                    Behavior on opacity {
                        NumberAnimation { duration: 150 }
                    }

                    Arrow {
                        id: up
                        pictext: KorIcon.iconShouqi
                        onClicked: control.step(1)
                        onHeld: control.addPressAndHold()
                    }
                    Arrow {
                        id: down
                        pictext: KorIcon.iconXiala
                        onClicked: control.step(-1)
                        onHeld: control.reducePressAndHold()
                    }
                }
            }
            Rectangle {
                anchors.verticalCenter: parent.verticalCenter
                width: 1
                height: 8
                visible: control.imageVisible
                color: KorUI.border02
            }
            CustomButton {
                anchors.verticalCenter: parent.verticalCenter
                width: 28
                height: 28
                visible: control.imageVisible
                showInco: true
                picW: 16
                picH: 16
                pictext: control.imageText
                iconColor: control.imageColor
                iconColorHover: control.imageHoverColor
                onClicked: control.clickedResetImage()
            }
        }
    }
    CustomSlider {
        id: slider
        y: head.height + 2
        width: control.sliderWidth
        height: 16
        enabled: control.isActive
        stepSize: 0.1
        barEnableColor: control.sliderBgColor
        onMoved: {
            const point = pointer.point
            if (pointer.active && point.position !== point.pressPosition)
                control.moved()
            else if (!pause.running)
                pause.start()
        }

        PointHandler { id: pointer }
        Timer {
            id: pause
            interval: 250
            onTriggered: control.moved()
        }
        Rectangle {
            readonly property real share: (control.defaultValue - control.from) / (control.to - control.from)

            anchors.left: parent.left
            anchors.leftMargin: share * (slider.width - slider.handle.width) + (slider.handle.width - width) / 2
            y: (slider.height - height) / 2
            z: -1
            width: slider.hovered || slider.pressed ? 10 : 6
            height: width
            radius: width / 2
            visible: control.showDefaultMarker
            color: KorUI.select
        }
    }
}
