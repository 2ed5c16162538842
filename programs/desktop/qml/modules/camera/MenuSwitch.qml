import QtQuick
import "../../def"

/// A row of a menu with a switch. It shows `checked` and only asks for a change.
Item {
    id: row

    property alias text: control.labelName
    property alias checked: control.checked
    /// With this text a question mark follows the label.
    property alias help: control.toolTipStr

    signal toggle()

    implicitWidth: control.neededWidth + 16
    width: parent.width
    height: 36
    Accessible.role: Accessible.CheckBox
    Accessible.name: text
    Accessible.checked: checked
    Accessible.onToggleAction: toggle()

    DefGestureControl {
        id: control
        anchors { fill: parent; leftMargin: 8; rightMargin: 8 }
        label2PicVisible: toolTipStr !== ""
        onToggle: row.toggle()
    }
}
