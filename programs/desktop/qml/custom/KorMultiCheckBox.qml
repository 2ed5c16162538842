import QtQuick
import QtQuick.Controls.Basic
import KorIcon 1.0
import KorUI 1.0

CheckBox {
    id: box

    property bool enabledIndicator: true
    property bool txtVisble: false
    property color iconColor: KorUI.bg01

    text: "CheckBox"
    padding: 0
    focusPolicy: Qt.NoFocus

    indicator: Rectangle {
        anchors.left: parent.left
        y: box.topPadding + (box.availableHeight - height) / 2
        width: 14
        height: 14
        radius: 3
        visible: box.enabledIndicator
        color: box.enabled && box.checked ? KorUI.brandGreen : KorUI.block01
        border {
            width: 1
            color: !box.enabled ? KorUI.border01
                   : box.hovered || box.checked || box.visualFocus ? KorUI.brandGreen : KorUI.border03
        }

        Behavior on color {
            ColorAnimation { duration: KorUI.durationAnimationFast }
        }

        KorIconText {
            width: 14
            height: 14
            visible: box.checked
            text: KorIcon.iconCheckbox
            colorNormal: box.iconColor
        }
    }
    contentItem: Text {
        readonly property real textStart: box.txtVisble ? box.indicator.width + box.spacing : 0

        leftPadding: KorUI.rightToLeft ? 0 : textStart
        rightPadding: KorUI.rightToLeft ? textStart : 0
        text: box.txtVisble ? box.text : ""
        color: KorUI.text01
        font { family: KorUI.fontFamily; pixelSize: 13 }
        verticalAlignment: Text.AlignVCenter
        wrapMode: Text.Wrap
    }
}
