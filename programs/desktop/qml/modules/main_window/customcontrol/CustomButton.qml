import QtQuick
import QtQuick.Controls.Basic
import KorUI 1.0

/// The plain text button of pop-ups.
Button {
    id: button

    property alias radius: plate.radius
    property color textColor: "#262629"
    property color backgroundColor: "#FFEE00"

    text: "Button"
    font.family: KorUI.fontFamily
    leftPadding: 24
    rightPadding: 24

    contentItem: Text {
        text: button.text
        font: button.font
        color: button.textColor
        opacity: button.enabled ? 1 : 0.3
        horizontalAlignment: Text.AlignHCenter
        verticalAlignment: Text.AlignVCenter
        elide: Text.ElideRight
    }
    background: Rectangle {
        id: plate
        implicitWidth: 100
        implicitHeight: 40
        radius: 2
        color: button.backgroundColor
        opacity: button.enabled ? 1 : 0.3
        border { width: button.visualFocus ? 1 : 0; color: button.textColor }
    }

    HoverHandler { cursorShape: Qt.PointingHandCursor }
}
