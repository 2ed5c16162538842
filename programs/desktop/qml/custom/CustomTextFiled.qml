import QtQuick
import QtQuick.Controls.Basic
import KorUI 1.0

TextField {
    id: field

    property alias backgroundColor: plate.color
    property alias radius: plate.radius
    property bool editing: activeFocus && !readOnly

    color: enabled ? KorUI.text01 : KorUI.text04
    selectionColor: KorUI.brandTransparent
    selectedTextColor: KorUI.text01
    font { family: KorUI.fontFamily; pixelSize: 12 }
    leftPadding: editing ? 8 : 0
    rightPadding: leftPadding
    horizontalAlignment: Text.AlignLeft  // Else a Latin text, or none, would begin at the left in Arabic too.
    verticalAlignment: Text.AlignVCenter
    selectByMouse: true

    background: Rectangle {
        id: plate
        implicitHeight: 40
        radius: KorUI.radiusStandard
        color: "transparent"

        Rectangle {
            anchors.fill: parent
            visible: field.editing && field.text !== ""
            radius: parent.radius
            color: KorUI.block01
            border { width: 1; color: KorUI.brandGreen }
        }
    }
}
