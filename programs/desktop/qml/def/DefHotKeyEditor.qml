pragma ComponentBehavior: Bound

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
    /// A modifier was pressed in this field, and the next key that is released ends the combination.
    property bool isRecording: false
    /// The combination that is down now. It counts whichever of its keys the user lets go of first.
    property string pressedKeys
    /// In the order in which a combination names them.
    readonly property var modifiers: [
        { name: "Ctrl", key: Qt.Key_Control, flag: Qt.ControlModifier },
        { name: "Shift", key: Qt.Key_Shift, flag: Qt.ShiftModifier },
        { name: "Alt", key: Qt.Key_Alt, flag: Qt.AltModifier },
        { name: "Meta", key: Qt.Key_Meta, flag: Qt.MetaModifier }
    ]
    readonly property bool engaged: hovered || activeFocus
    readonly property real endPadding: engaged ? buttons.width + 8 : 4

    /// The text is final: it was recorded, cleared or reset, or the field lost the focus.
    signal finished()
    /// The user has pressed the keys, whether or not the field showed them before.
    signal recorded()

    function finishWith(keys) {
        text = keys
        finished()
    }

    /// The modifiers are taken from the flags: under X11 the Alt key calls itself Meta while Shift is held.
    function combinationOf(event) {
        const held = modifiers.filter(modifier => event.modifiers & modifier.flag).map(modifier => modifier.name)
        const main = Helper.keyCode2String(event.key)  // qmllint disable unqualified
        return main && held.length > 0 ? [...held, main].join(" + ") : ""
    }

    implicitWidth: 200
    implicitHeight: 24
    leftPadding: KorUI.rightToLeft ? endPadding : 8
    rightPadding: KorUI.rightToLeft ? 8 : endPadding
    horizontalAlignment: Text.AlignLeft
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
        isRecording = false
        if (activeFocus)
            return
        cursorPosition = 0
        finished()
    }

    Keys.onShortcutOverride: event => event.accepted = true
    Keys.onPressed: event => {
        event.accepted = event.key !== Qt.Key_Tab && event.key !== Qt.Key_Backtab
        pressedKeys = combinationOf(event)
        if (modifiers.some(modifier => modifier.key === event.key)) {
            isRecording = true
        } else if (event.key === Qt.Key_Escape) {
            text = ""
            focus = false
        } else if (event.key === Qt.Key_Return || event.key === Qt.Key_Enter) {
            finished()
        }
    }
    Keys.onReleased: event => {
        event.accepted = true
        if (event.key === Qt.Key_Backspace) {
            text = ""
        } else if (isRecording && pressedKeys !== "") {
            finishWith(pressedKeys)
            recorded()
        }
        isRecording = false
    }

    Hint {
        text: field.activeFocus || overButtons.hovered ? "" : TS.korTr("click_edit_hotkey")
    }
    Row {
        id: buttons
        anchors { right: parent.right; rightMargin: 4; verticalCenter: parent.verticalCenter }

        HoverHandler { id: overButtons }
        // Made on demand: the preferences show dozens of these fields.
        Instantiator {
            active: field.engaged
            delegate: Row {
                parent: buttons

                IconButton {
                    width: 24
                    height: 24
                    visible: field.text !== field.defaultText
                    focusPolicy: Qt.NoFocus
                    glyph: KorIcon.iconZhongzhi1
                    text: TS.korTr("reset_to_default")
                    onClicked: field.finishWith(field.defaultText)
                }
                IconButton {
                    width: 24
                    height: 24
                    focusPolicy: Qt.NoFocus
                    glyph: KorIcon.iconGuanbi
                    text: TS.korTr("click_delete_hotkey")
                    onClicked: field.finishWith("")
                }
            }
        }
    }
}
