pragma ComponentBehavior: Bound

import QtQuick
import KorTS 1.0
import KorUI 1.0
import Webcam 1.0
import "../../custom"
import "../../def"

/// One hotkey in the table of the preferences: its name, its keys, and whether it is enabled.
Item {
    id: row

    /// The place in the manager's table.
    required property int index
    /// Where the column of the keys begins.
    required property real keysX
    /// The user is recording keys here.
    readonly property bool editing: editor.activeFocus

    readonly property string name: HotkeyManager.hotkeyNames[index] ?? ""
    readonly property bool namesDevice: HotkeyManager.hotkeyNameEditable(index)
    readonly property CameraKorva device: namesDevice ? Zeruzezera.cameraList[index] ?? null : null
    /// The hotkey that already has the keys which the field shows; they aren't stored then.
    property string conflictWithName
    property bool registrationFailed: false

    function showStored() {
        conflictWithName = ""
        editor.text = HotkeyManager.hotkeyGroup[index]?.key ?? ""
        editor.defaultText = HotkeyManager.getHotkeyDefault(index)
        registrationFailed = HotkeyManager.isHotkeyRegistrationFailed(index)
    }

    function findConflict() {
        conflictWithName = editor.text === "" ? "" : HotkeyManager.getConflictHotkeyName(index, editor.text)
    }

    function store() {
        findConflict()
        if (conflictWithName === "")
            HotkeyManager.updateHotKey(index, editor.text)
    }

    objectName: "hotkey" + index
    implicitHeight: keys.height + 10
    Component.onCompleted: showStored()

    Connections {
        target: HotkeyManager

        function onHotkeyGroupChanged() {
            if (row.conflictWithName === "")
                row.showStored()
        }
        function onHotkeyRegistrationFailedIndicesChanged() {
            row.registrationFailed = HotkeyManager.isHotkeyRegistrationFailed(row.index)
        }
        function onHotkeyNamesChanged() {
            if (row.conflictWithName !== "")
                row.findConflict()
        }
    }

    Rectangle {
        width: parent.width
        height: 1
        color: KorUI.border01
    }
    CustomText {
        id: nameCell
        anchors { left: parent.left; leftMargin: 16 }
        y: 5
        width: row.keysX - 32
        height: 30
        text: row.namesDevice ? "" : row.name
        horizontalAlignment: Text.AlignLeft
        truncatedToolTipEnabled: true

        Instantiator {
            active: row.namesDevice
            delegate: CustomTextEdit {
                parent: nameCell
                anchors.fill: parent
                text: row.name
                fakeText: row.device ? `${row.name} (${row.device.serialNumSimple})` : row.name
                onEditingFinished: editText => HotkeyManager.updateHotkeyName(row.index, editText)
            }
        }
    }
    Column {
        id: keys
        anchors { left: parent.left; leftMargin: row.keysX }
        y: 5
        width: 224
        spacing: 4

        DefHotKeyEditor {
            id: editor
            width: parent.width
            height: 30
            faulty: row.conflictWithName !== "" || row.registrationFailed
            Accessible.name: row.name
            onFinished: row.store()
            // Else the keys that the user has just typed would do nothing.
            onRecorded: if (row.conflictWithName === "") HotkeyManager.setHotkeyEnabled(row.index, true)
        }
        CustomText {
            width: parent.width
            leftPadding: 8
            rightPadding: 8
            visible: row.editing || editor.faulty
            text: row.conflictWithName !== "" ? TS.korTr("hotkey_conflict_with%1").arg(row.conflictWithName)
                  : TS.korTr(row.registrationFailed ? "hotkey_occupied_by_system" : "moreset_key_hint")
            colorNormal: editor.faulty ? KorUI.error : KorUI.text03
            horizontalAlignment: Text.AlignLeft
            wrapMode: Text.Wrap
        }
    }
    KorMultiCheckBox {
        anchors { right: parent.right; rightMargin: 60 }
        y: 12
        width: 16
        height: 16
        focusPolicy: Qt.TabFocus
        checked: HotkeyManager.hotkeyGroup[row.index]?.enabled ?? false
        Accessible.name: row.name + ": " + TS.korTr("hotkey_switch")
        onToggled: {
            HotkeyManager.setHotkeyEnabled(row.index, checked)
            editor.focus = false
        }
    }
}
