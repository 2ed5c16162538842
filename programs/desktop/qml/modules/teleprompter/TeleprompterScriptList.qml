pragma ComponentBehavior: Bound

import QtQuick
import QtQuick.Controls.Basic
import QtQuick.Layouts
import KorIcon 1.0
import KorTS 1.0
import KorUI 1.0
import Webcam 1.0
import "../../custom"

/// The titles of all scripts. A click makes one the current script.
Item {
    id: list

    readonly property int sideMargin: 18

    signal createClicked()
    signal deleteClicked(int scriptId, string scriptTitle)
    signal folderClicked()

    RowLayout {
        id: header
        x: list.sideMargin
        y: 16
        width: list.width - 2 * list.sideMargin
        spacing: 4

        IconButton {
            glyph: KorIcon.iconList
            text: TS.korTr("teleprompter_script_list_folder")
            onClicked: list.folderClicked()
        }
        CustomText {
            Layout.fillWidth: true
            text: TS.korTr("teleprompter_script_list")
            font { pixelSize: 13; weight: Font.Medium }
            horizontalAlignment: Text.AlignLeft
            truncatedToolTipEnabled: true
        }
        IconButton {
            objectName: "addScript"
            glyph: KorIcon.iconAdd
            text: TS.korTr("create_script")
            onClicked: {
                list.createClicked()
                rows.positionViewAtBeginning()
            }
        }
    }

    ListView {
        id: rows
        anchors { left: header.left; right: parent.right; top: header.bottom; bottom: parent.bottom }
        anchors { topMargin: 12; bottomMargin: 16 }
        model: TeleprompterViewModel
        spacing: 2
        clip: true
        boundsBehavior: Flickable.StopAtBounds

        ScrollBar.vertical: ThinScrollBar {}

        delegate: AbstractButton {
            id: row

            required property int teleprompterId
            required property string teleprompterTitle
            required property bool teleprompterSelect

            x: KorUI.mirroredX(0, width, rows.width)
            width: rows.width - list.sideMargin
            height: 44
            leftPadding: trash.visible && mirrored ? 36 : 12
            rightPadding: trash.visible && !mirrored ? 36 : 12
            text: teleprompterTitle
            hoverEnabled: true
            focusPolicy: Qt.TabFocus
            Accessible.role: Accessible.ListItem
            Accessible.name: text
            Accessible.selected: teleprompterSelect
            onClicked: TeleprompterViewModel.selectScript(teleprompterId)

            background: Rectangle {
                radius: 10
                color: row.teleprompterSelect ? KorUI.block01 : row.hovered ? KorUI.block02 : "transparent"
                border { width: row.visualFocus ? 1 : 0; color: KorUI.brandGreen }
            }
            contentItem: CustomText {
                text: row.text
                font.pixelSize: 13
                maximumLineCount: 1
                horizontalAlignment: Text.AlignLeft
                truncatedToolTipEnabled: true
            }

            IconButton {
                id: trash
                anchors { right: parent.right; rightMargin: 10; verticalCenter: parent.verticalCenter }
                width: 20
                height: 20
                radius: 6
                visible: row.hovered || row.visualFocus || visualFocus
                glyph: KorIcon.iconTrash
                glyphSize: 14
                text: TS.korTr("delete_script_tips")
                onClicked: list.deleteClicked(row.teleprompterId, row.text)
            }
        }
    }

    CustomText {
        anchors.centerIn: parent
        width: header.width
        visible: rows.count === 0
        text: TS.korTr("teleprompter_script_list_empty")
        font.pixelSize: 13
        wrapMode: Text.Wrap
        colorNormal: KorUI.text04
    }
}
