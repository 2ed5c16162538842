import QtQuick
import QtQuick.Controls.Basic
import KorUI 1.0

/// A choice with an optional glyph behind its text that explains it.
RadioButton {
    id: radio

    property string imageText
    property string imageHoverText
    property int maxWidth: 236
    property bool imageVisible: imageText !== ""

    // A radio button tells of a change only; its user also wants to hear of a click on what is chosen already.
    property bool told: false
    onToggled: told = true
    onClicked: {
        if (!told)
            toggled()
        told = false
    }

    padding: 0
    spacing: 8
    font { family: KorUI.fontFamily; pixelSize: 13 }

    indicator: Rectangle {
        anchors.left: parent.left
        y: radio.topPadding + (radio.availableHeight - height) / 2
        width: 16
        height: 16
        radius: 8
        color: KorUI.block01
        border {
            width: radio.pressed || radio.checked ? 4 : 1
            color: !radio.enabled ? KorUI.border01
                   : radio.hovered || radio.pressed || radio.checked || radio.visualFocus ? KorUI.brandGreen : KorUI.border03
        }
    }
    contentItem: Item {
        implicitWidth: 24 + label.width + (radio.imageVisible ? 8 + help.width : 0)
        implicitHeight: label.implicitHeight

        CustomText {
            id: label
            anchors { left: parent.left; leftMargin: 24 }
            width: Math.min(implicitWidth, radio.maxWidth)
            height: parent.height
            text: radio.text
            font: radio.font
            horizontalAlignment: Text.AlignLeft
            colorDisable: KorUI.text03
            truncatedToolTipEnabled: !pointer.hovered
        }
        KorIconText {
            id: help
            anchors { left: label.right; leftMargin: 8; verticalCenter: parent.verticalCenter }
            width: 12
            height: 12
            visible: radio.imageVisible
            text: radio.imageText
            hovered: pointer.hovered
            colorNormal: KorUI.text03
            colorHover: KorUI.text01

            HoverHandler { id: pointer }
            CustomToolTip {
                visible: pointer.hovered && text !== ""
                text: radio.imageHoverText
            }
        }
    }
}
