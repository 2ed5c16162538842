pragma ComponentBehavior: Bound

import QtQuick
import KorIcon 1.0
import KorTS 1.0
import KorUI 1.0
import Webcam 1.0
import "../../custom"
import "../popup"

/// The page of the preferences with every hotkey of the active camera.
CameraPage {
    id: page

    readonly property real keysX: 222

    function allRows() {
        return Array.from({ length: rows.count }, (_, index) => rows.itemAt(index)).filter(row => row)
    }

    /// The keyboard is the user's for as long as any row records keys.
    function tellEditing() {
        HotkeyManager.setHotkeyEditing(allRows().some(row => row.editing))
    }

    function endEditing() {
        table.forceActiveFocus()
    }

    function resetAll() {
        HotkeyManager.reloadHotkey()
        allRows().forEach(row => row.showStored())
    }

    onVisibleChanged: {
        if (!visible && allRows().some(row => row.editing))
            endEditing()
    }

    // A press beside the fields ends the recording, and goes on to what lies under it.
    MouseArea {
        parent: page.contentItem
        z: -1
        width: page.width
        height: page.contentHeight
        onPressed: mouse => {
            page.endEditing()
            mouse.accepted = false
        }
    }

    Column {
        width: parent.width
        spacing: 16

        CustomText {
            width: parent.width
            visible: !HotkeyManager.heardEverywhere
            text: TS.korTr("hotkey_under_wayland")
            colorNormal: KorUI.text02
            horizontalAlignment: Text.AlignLeft
            wrapMode: Text.Wrap
        }
        Rectangle {
            id: table
            width: parent.width
            height: lines.height
            radius: 8
            color: "transparent"
            border { width: 1; color: KorUI.border01 }

            Column {
                id: lines
                width: parent.width

                Item {
                    width: parent.width
                    height: 40
                    clip: true  // Only the upper corners are round.

                    Rectangle {
                        width: parent.width
                        height: parent.height + radius
                        radius: table.radius
                        color: KorUI.border01
                    }
                    Heading {
                        anchors { left: parent.left; leftMargin: 16 }
                        text: TS.korTr("set_function")
                    }
                    Heading {
                        anchors { left: parent.left; leftMargin: page.keysX + 8 }
                        text: TS.korTr("set_shortcut_Key")
                    }
                    Heading {
                        anchors { right: help.left; rightMargin: 4 }
                        width: Math.min(implicitWidth, 140)
                        text: TS.korTr("hotkey_switch")
                    }
                    HelpMark {
                        id: help
                        anchors { right: parent.right; rightMargin: 16; verticalCenter: parent.verticalCenter }
                        help: TS.korTr(HotkeyManager.heardEverywhere ? "hotkey_switch_tips" : "hotkey_under_wayland")
                    }
                }
                Repeater {
                    id: rows
                    model: HotkeyManager.hotkeySize
                    onModelChanged: page.tellEditing()

                    HotKeyRow {
                        width: lines.width
                        keysX: page.keysX
                        onEditingChanged: page.tellEditing()
                    }
                }
            }
        }
        CustomSettingsButton {
            width: Math.min(parent.width, implicitWidth + 16)
            height: 30
            enabled: HotkeyManager.hasHotkeyChanges
            focusPolicy: Qt.TabFocus
            text: TS.korTr("reload_hotkey")
            showInco: true
            pictext: KorIcon.iconShuaxin
            picW: 16
            picH: 16
            leftMargin: 12
            sapcing: 6
            textWidth: resetText.advanceWidth + 1
            bgColor: KorUI.block01
            bgColorHover: KorUI.block02
            bgColorDisable: KorUI.block01
            txtColor: KorUI.text01
            txtColorDisable: KorUI.text04
            iconColor: KorUI.text01
            onClicked: {
                page.endEditing()
                confirmation.open()
            }

            TextMetrics {
                id: resetText
                font { family: KorUI.fontFamily; pixelSize: 13 }
                text: TS.korTr("reload_hotkey")
            }
        }
    }

    LazyPopup {
        id: confirmation
        parent: page

        QuestionPop {
            titleStr: TS.korTr("hotkey_reload_confirm")
            description: TS.korTr("hotkey_reload_confirm_description")
            okText: TS.korTr("factory_reset_button")
            destroys: true
            onConfirmed: page.resetAll()
        }
    }

    component Heading: CustomText {
        height: parent.height
        font.pixelSize: 13
        colorNormal: KorUI.text02
        truncatedToolTipEnabled: true
    }
}
