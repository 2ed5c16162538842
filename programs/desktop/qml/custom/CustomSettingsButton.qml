import QtQuick
import QtQuick.Controls.Basic
import KorUI 1.0

/// An entry of a list of settings: a glyph, which may carry a red dot, and a text.
Button {
    id: button

    /// A colour that isn't set is the one before it.
    property color bgColor: "transparent"
    property color bgColorHover: bgColor
    property color bgColorPress: bgColorHover
    property color bgColorDisable: bgColorHover
    property color txtColor: KorUI.black
    property color txtColorHover: txtColor
    property color txtColorPress: txtColorHover
    property color txtColorDisable: Qt.lighter(txtColor, 2.0)
    property color iconColor: "black"
    property color iconColorHover: iconColor
    property color iconColorPress: iconColorHover
    property color iconColorDisable: KorUI.text04
    property alias bgRadius: plate.radius
    property alias bgOpacity: plate.opacity

    /// The glyph, which showInco shows.
    property string pictext
    property bool showInco: false
    property real picW: width
    property real picH: height
    property alias sapcing: row.spacing
    property real leftMargin: 0
    property int textElideMode: Text.ElideNone
    property real textWidth: row.width - (showInco ? picW + row.spacing : 0)
    property bool toolTipVisible: hovered
    /// A red dot on the glyph.
    property bool redPoint: false

    padding: 0
    font { family: KorUI.fontFamily; pixelSize: 13 }

    contentItem: Item {
        implicitWidth: button.leftMargin + row.implicitWidth
        implicitHeight: row.implicitHeight

        Row {
            id: row
            anchors { left: parent.left; leftMargin: button.leftMargin }
            width: parent.width - button.leftMargin
            height: parent.height

            KorIconText {
                anchors.verticalCenter: parent.verticalCenter
                width: button.picW
                height: button.picH
                visible: button.showInco
                text: button.pictext
                hovered: button.hovered
                pressed: button.pressed
                colorNormal: button.iconColor
                colorHover: button.iconColorHover
                colorPress: button.iconColorPress
                colorDisable: button.iconColorDisable

                Rectangle {
                    anchors { top: parent.top; right: parent.right }
                    width: 4
                    height: 4
                    radius: 2
                    visible: button.redPoint
                    color: KorUI.error
                }
            }
            CustomText {
                id: label
                anchors.verticalCenter: parent.verticalCenter
                width: button.textWidth
                text: button.text
                font: button.font
                horizontalAlignment: Text.AlignLeft
                elide: button.textElideMode
                hovered: button.hovered
                pressed: button.pressed
                colorNormal: button.txtColor
                colorHover: button.txtColorHover
                colorPress: button.txtColorPress
                colorDisable: button.txtColorDisable
                truncatedToolTipEnabled: button.toolTipVisible
            }
        }
    }
    background: Rectangle {
        id: plate
        implicitHeight: KorUI.heightStandardBtn
        radius: KorUI.radiusStandard
        color: KorUI.stateColor(button, button.bgColor, button.bgColorHover, button.bgColorPress, button.bgColorDisable)
        border { width: button.visualFocus ? 1 : 0; color: KorUI.brandGreen }
    }
}
