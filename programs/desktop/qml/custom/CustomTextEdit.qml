import QtQuick
import KorIcon 1.0
import KorUI 1.0

/// A text that a pencil beside it makes editable.
Item {
    id: edit

    property string text: ""
    property string fakeText: text
    property real diplayWidth: width - pencil.width

    signal editingFinished(string editText)

    implicitWidth: 200
    implicitHeight: 30

    TextMetrics {
        id: whole
        font: field.font
        text: edit.fakeText
        elide: Text.ElideMiddle
        elideWidth: edit.diplayWidth - 20
    }
    CustomTextFiled {
        id: field
        readonly property bool cut: whole.elidedText !== edit.fakeText
        // What is shown while nobody types.
        readonly property string resting: whole.elidedText

        anchors.left: parent.left
        width: Math.min(contentWidth + 20, edit.diplayWidth)
        height: 30
        onRestingChanged: if (!editing) text = resting
        onEditingChanged: text = editing ? edit.text : resting
        onEditingFinished: {
            if (activeFocus)
                focus = false  // Which finishes the editing once more.
            else
                edit.editingFinished(text)
        }
        Component.onCompleted: text = resting

        Hint { text: field.cut && !field.editing ? edit.fakeText : "" }
    }
    CustomButton {
        id: pencil
        anchors { left: field.right; verticalCenter: field.verticalCenter }
        width: 28
        height: 28
        focusPolicy: Qt.NoFocus
        showInco: true
        pictext: KorIcon.iconEdit
        picW: 16
        picH: 16
        iconColor: KorUI.text03
        bgColorHover: KorUI.block02
        onClicked: {
            if (field.editing) {
                field.focus = false
            } else {
                field.forceActiveFocus()
                field.selectAll()
            }
        }
    }
}
