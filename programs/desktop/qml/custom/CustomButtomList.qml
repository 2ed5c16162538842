pragma ComponentBehavior: Bound

import QtQuick
import QtQuick.Controls.Basic
import KorIcon 1.0
import KorUI 1.0

/// A list with one choice. It reports what is clicked; its owner sets selectedIndex.
ListView {
    id: list

    property var disableItemLsit: []
    property var textIconList: []
    property int textElideMode: Text.ElideRight
    property int selectedIndex: currentIndex

    signal selectIndex(int index)

    onSelectedIndexChanged: currentIndex = selectedIndex
    implicitHeight: contentHeight
    interactive: false

    delegate: ItemDelegate {
        id: row
        required property int index
        required property var modelData
        readonly property string glyph: list.textIconList[index] ?? ""
        readonly property bool selected: index === list.selectedIndex

        width: list.width
        height: 36
        enabled: !list.disableItemLsit.includes(index)
        onClicked: if (!selected) list.selectIndex(index)

        contentItem: null
        background: Rectangle {
            radius: 8
            color: row.pressed ? KorUI.block01 : row.hovered || row.visualFocus ? KorUI.block02 : "transparent"

            KorIconText {
                anchors { left: parent.left; leftMargin: 8; verticalCenter: parent.verticalCenter }
                width: 20
                height: 20
                visible: row.glyph !== ""
                text: row.glyph
            }
            CustomText {
                anchors { fill: parent; leftMargin: row.glyph === "" ? 8 : 34; rightMargin: 28 }
                text: row.modelData
                font.pixelSize: 13
                colorDisable: KorUI.text04
                horizontalAlignment: Text.AlignLeft
                elide: list.textElideMode
                truncatedToolTipEnabled: true
            }
            KorIconText {
                anchors { right: parent.right; rightMargin: 8; verticalCenter: parent.verticalCenter }
                width: 16
                height: 16
                visible: row.selected
                text: KorIcon.iconDuigou
                colorNormal: KorUI.brandGreen
            }
        }
    }
}
