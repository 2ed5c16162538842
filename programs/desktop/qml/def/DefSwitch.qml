pragma ComponentBehavior: Bound

import QtQuick
import KorIcon 1.0
import KorUI 1.0
import "../custom"

/// A label with a switch, or with a choice between automatic and manual.
Item {
    id: row

    property string labelName
    property alias labelFont: label.font
    property color labelColor: enabled ? KorUI.text01 : KorUI.text04
    /// The user of this control flips it in the handler of toggle().
    property alias checked: switcher.checked
    property real switchWidth: 28
    property string iconSource
    property bool showpic: false
    /// The switch.
    property bool showBtn: true
    /// The choice between automatic and manual.
    property bool showManuBtn: false
    /// True is automatic.
    property bool checkSwitchButton: true
    property bool toolTipVisible: false
    property string toolTipText
    property real spaced: 0

    signal toggle()
    signal clicked()

    implicitWidth: 232
    implicitHeight: 20

    // The whole row is the switch, as elsewhere.
    MouseArea {
        anchors.fill: parent
        enabled: row.showBtn
        onClicked: row.toggle()
    }
    CustomText {
        id: label
        anchors.left: parent.left
        width: Math.min(Math.ceil(implicitWidth), row.width - controls.width - 8)
        height: parent.height
        text: row.labelName
        font.pixelSize: 13
        horizontalAlignment: Text.AlignLeft
        colorNormal: row.labelColor
        colorDisable: row.labelColor
        truncatedToolTipEnabled: !row.toolTipVisible

        HoverHandler { id: labelHover }
        CustomToolTip {
            visible: labelHover.hovered && row.toolTipVisible && text !== ""
            delay: KorUI.durationToolTipDelay
            text: row.toolTipText
        }
    }
    Row {
        id: controls
        anchors { right: parent.right; rightMargin: row.spaced; verticalCenter: parent.verticalCenter }
        spacing: 8

        CustomButton {
            anchors.verticalCenter: parent.verticalCenter
            width: 16
            height: 16
            visible: row.showpic
            showInco: true
            pictext: row.iconSource
            iconColor: KorUI.text03
            iconColorHover: KorUI.text01
            onClicked: row.clicked()
        }
        CustomSwitch {
            id: switcher
            anchors.verticalCenter: parent.verticalCenter
            width: row.switchWidth
            height: 15
            visible: row.showBtn
            onToggled: {
                toggle()
                row.toggle()
            }
        }
        Rectangle {
            width: 56
            height: 24
            radius: 6
            visible: row.showManuBtn
            color: KorUI.overlay02

            component Half: CustomButton {
                property bool selected: false

                width: 28
                height: 24
                bgRadius: 6
                bgColor: !selected ? "transparent" : enabled ? KorUI.brandGreen : KorUI.overlay02
                showInco: true
                picW: 14
                picH: 14
                iconColor: selected ? KorUI.black : KorUI.text02
                onClicked: row.toggle()
            }

            Half {
                anchors.left: parent.left
                selected: row.checkSwitchButton
                pictext: KorIcon.iconAuto
            }
            Half {
                anchors.right: parent.right
                selected: !row.checkSwitchButton
                pictext: KorIcon.iconM
            }
        }
    }
}
