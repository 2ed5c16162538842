import QtQuick
import KorUI 1.0

/// A check box with its text, and a line that explains it. It shows `checked` and only asks for a change.
Column {
    id: option

    property string text
    property string description
    /// A glyph of KorIcon before the text.
    property string glyph
    property bool checked: false
    /// A question mark follows the text.
    property alias hasHelp: row.label2PicVisible
    readonly property real helpCenterX: row.label2PicCenterX

    signal toggle()
    signal helpEntered()
    signal helpExited()

    width: parent.width
    spacing: 2
    Accessible.role: Accessible.CheckBox
    Accessible.name: text
    Accessible.checked: checked
    Accessible.onToggleAction: toggle()

    DefGestureControl {
        id: row
        width: parent.width
        height: 24
        checkboxVisble: true
        switchVisible: false
        textAsapcing: 8
        labelName: option.text
        labelBeforePicText: option.glyph
        checkedcusbox: option.checked
        onToggle: option.toggle()
        onHelpEntered: option.helpEntered()
        onHelpExited: option.helpExited()
    }
    Text {
        anchors { left: parent.left; leftMargin: 24; right: parent.right }
        visible: text !== ""
        text: option.description
        color: enabled ? KorUI.text03 : KorUI.text05
        font { family: KorUI.fontFamily; pixelSize: 12 }
        wrapMode: Text.Wrap

        MouseArea {
            anchors.fill: parent
            onClicked: option.toggle()
        }
    }
}
