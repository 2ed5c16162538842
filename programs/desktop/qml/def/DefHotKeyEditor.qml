import QtQuick
import QtQuick.Controls.Basic
import KorIcon 1.0
import KorTS 1.0
import KorUI 1.0
import "../custom"
import "qrc:/others/qml/helper.js" as Helper

/// A field that records a key combination, as "Ctrl + Alt + 1". Nothing is typed into it.
TextField {
    id: field

    /// What the reset button brings back.
    property string defaultText
    /// The combination can't be used, which the border shows.
    property bool faulty: false
    /// The modifiers that were pressed since the recording began.
    property var keySequence: []
    readonly property bool engaged: hovered || activeFocus

    /// The text is final: it was recorded, cleared or reset, or the field lost the focus.
    signal finished()

    function finishWith(keys) {
        text = keys
        finished()
    }

    /// Under X11 the Alt key calls itself Meta while Shift is held.
    function modifierOf(event) {
        const names = { [Qt.Key_Control]: "Ctrl", [Qt.Key_Shift]: "Shift", [Qt.Key_Alt]: "Alt", [Qt.Key_Meta]: "Meta" }
        return event.key === Qt.Key_Meta && event.modifiers & Qt.AltModifier && !(event.modifiers & Qt.MetaModifier)
               ? "Alt" : names[event.key]
    }

    function record(event) {
        const modifiers = ["Ctrl", "Shift", "Alt", "Meta"].filter(name => keySequence.includes(name))
        const held = event.modifiers & (Qt.ControlModifier | Qt.ShiftModifier | Qt.AltModifier | Qt.MetaModifier)
        const main = Helper.keyCode2String(event.key)
        if (main && held && modifiers.length > 0)
            finishWith([...modifiers, main].join(" + "))
    }

    implicitWidth: 200
    implicitHeight: 24
    leftPadding: 8
    rightPadding: engaged ? buttons.width + 8 : 4
    topPadding: 0
    bottomPadding: 0
    verticalAlignment: Text.AlignVCenter
    clip: true
    hoverEnabled: true
    readOnly: !activeFocus
    inputMethodHints: Qt.ImhNoAutoUppercase | Qt.ImhNoPredictiveText | Qt.ImhPreferLatin
    font { family: KorUI.fontFamily; pixelSize: 12 }
    color: KorUI.text01
    selectionColor: KorUI.brandTransparent
    selectedTextColor: KorUI.text01
    placeholderText: activeFocus ? "" : TS.korTr("Click to edit")
    placeholderTextColor: KorUI.text04

    background: Rectangle {
        radius: 6
        color: field.engaged ? KorUI.block01 : "transparent"
        border {
            width: 1
            color: field.faulty ? KorUI.error : field.activeFocus ? KorUI.brandGreen
                                              : field.hovered ? KorUI.border03 : "transparent"
        }
    }

    onActiveFocusChanged: {
        keySequence = []
        if (activeFocus)
            return
        cursorPosition = 0
        finished()
    }

    Keys.onShortcutOverride: event => event.accepted = true
    Keys.onPressed: event => {
        event.accepted = event.key !== Qt.Key_Tab && event.key !== Qt.Key_Backtab
        const modifier = modifierOf(event)
        if (modifier) {
            keySequence.push(modifier)
        } else if (event.key === Qt.Key_Escape) {
            text = ""
            focus = false
        } else if (event.key === Qt.Key_Return || event.key === Qt.Key_Enter) {
            finished()
        }
    }
    Keys.onReleased: event => {
        event.accepted = true
        if (event.key === Qt.Key_Backspace)
            text = ""
        else
            record(event)
        keySequence = []
    }

    Hint {
        text: field.activeFocus || reset.hovered || clear.hovered ? "" : TS.korTr("click_edit_hotkey")
    }
    Row {
        id: buttons
        anchors { right: parent.right; rightMargin: 4; verticalCenter: parent.verticalCenter }
        visible: field.engaged

        IconButton {
            id: reset
            width: 24
            height: 24
            visible: field.text !== field.defaultText
            focusPolicy: Qt.NoFocus
            glyph: KorIcon.iconZhongzhi1
            text: TS.korTr("reset_to_default")
            onClicked: field.finishWith(field.defaultText)
        }
        IconButton {
            id: clear
            width: 24
            height: 24
            focusPolicy: Qt.NoFocus
            glyph: KorIcon.iconGuanbi
            text: TS.korTr("click_delete_hotkey")
            onClicked: field.finishWith("")
        }
    }
}
