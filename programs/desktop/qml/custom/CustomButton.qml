import QtQuick
import QtQuick.Controls.Basic
import KorUI 1.0

/// A button that shows a picture, a glyph or a text.
Button {
    id: button

    /// A colour or picture that isn't set is the one before it.
    property color bgColor: "transparent"
    property color bgColorHover: bgColor
    property color bgColorPress: bgColorHover
    property color bgColorDisable: bgColorHover
    property color txtColor: KorUI.black
    property color txtColorHover: txtColor
    property color txtColorPress: txtColorHover
    property color txtColorDisable: Qt.lighter(txtColor, 2.0)

    /// Shows pic instead of the text.
    property bool showPic: false
    property url pic
    property url picHover: pic
    property url picPress: picHover
    property url picDisable: pic
    property real picW: width
    property real picH: height

    /// Shows the glyph pictext instead of the text.
    property bool showInco: false
    property string pictext
    property real iconRotation: 0
    property color iconColor: "black"
    property color iconColorHover: iconColor
    property color iconColorPress: iconColorHover
    property color iconColorDisable: KorUI.text04

    property real textPadding: KorUI.marginLarge
    property alias bgRadius: plate.radius
    property alias bgOpacity: plate.opacity
    property alias textItem: label
    property alias picItem: picture
    property alias textleftPadding: label.leftPadding
    property alias textrightPadding: label.rightPadding

    padding: 0
    font { family: KorUI.fontFamily; pixelSize: 14; weight: Font.Normal }

    contentItem: Item {
        implicitWidth: button.showPic || button.showInco ? 0 : label.implicitWidth
        implicitHeight: button.showPic || button.showInco ? 0 : label.implicitHeight

        Image {
            id: picture
            anchors.centerIn: parent
            width: button.picW
            height: button.picH
            visible: button.showPic
            source: !button.showPic ? ""
                    : !button.enabled ? button.picDisable
                    : button.pressed ? button.picPress
                    : button.hovered ? button.picHover : button.pic
            asynchronous: true
            cache: false
        }
        KorIconText {
            anchors.centerIn: parent
            width: button.picW
            height: button.picH
            visible: button.showInco && !button.showPic
            text: button.pictext
            rotation: button.iconRotation
            hovered: button.hovered
            pressed: button.pressed
            colorNormal: button.iconColor
            colorHover: button.iconColorHover
            colorPress: button.iconColorPress
            colorDisable: button.iconColorDisable
        }
        CustomText {
            id: label
            anchors.fill: parent
            leftPadding: button.textPadding
            rightPadding: button.textPadding
            visible: !button.showInco && !button.showPic
            text: button.text
            font: button.font
            hovered: button.hovered
            pressed: button.pressed
            colorNormal: button.txtColor
            colorHover: button.txtColorHover
            colorPress: button.txtColorPress
            colorDisable: button.txtColorDisable
            truncatedToolTipEnabled: true
        }
    }
    background: Rectangle {
        id: plate
        implicitHeight: KorUI.heightStandardBtn
        radius: KorUI.radiusStandard
        color: KorUI.stateColor(button, button.bgColor, button.bgColorHover, button.bgColorPress, button.bgColorDisable)
        border {
            width: button.visualFocus ? 1 : 0
            color: Qt.colorEqual(button.bgColor, KorUI.brandGreen) ? KorUI.text01 : KorUI.brandGreen
        }
    }
}
