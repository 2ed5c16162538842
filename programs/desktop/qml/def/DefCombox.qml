pragma ComponentBehavior: Bound

import QtQuick
import QtQuick.Controls.Basic
import KorIcon 1.0
import KorUI 1.0
import "../custom"

/// A label and a drop-down list in one row, or in two where the row is too narrow.
Item {
    id: row

    property string labelName
    property font labelFont: Qt.font({ family: KorUI.fontFamily, pixelSize: 13 })
    property alias combo: box
    property bool label2PicVisible: false
    property string labelPic2: KorIcon.iconBangzhu1
    property string toolTipStr
    property bool toolTipEnabled: true
    property bool showHelpIcon: false
    property var helpToolTipTexts: []
    property var disableItemLsit: []
    property real maxItemWidth: 0
    readonly property real helpWidth: label2PicVisible ? 16 : 0
    readonly property bool isTextWrap: Math.ceil(words.advanceWidth) + helpWidth + 4 + box.width + 4 > width

    signal currentIndexChanged()

    implicitWidth: 232
    implicitHeight: isTextWrap ? label.height + 4 + box.height : 32

    TextMetrics {
        id: words
        font: row.labelFont
        text: row.labelName
    }
    Text {
        id: label
        anchors.left: parent.left
        width: row.isTextWrap ? row.width - row.helpWidth : Math.ceil(words.advanceWidth) + 1
        height: row.isTextWrap ? implicitHeight : 32
        text: row.labelName
        color: row.enabled ? KorUI.text01 : KorUI.text04
        font: row.labelFont
        wrapMode: row.isTextWrap ? Text.Wrap : Text.NoWrap
        verticalAlignment: Text.AlignVCenter
    }
    KorIconText {
        anchors { left: parent.left; verticalCenter: label.verticalCenter }
        anchors.leftMargin: Math.min(label.contentWidth, label.width) + 4
        width: 12
        height: 12
        visible: row.label2PicVisible
        opacity: row.toolTipEnabled ? 1 : 0.6
        text: row.labelPic2
        colorNormal: KorUI.text03

        HoverHandler { id: help }
        CustomToolTip {
            visible: help.hovered && row.toolTipEnabled
            text: row.toolTipStr
        }
    }
    ComboBox {
        id: box
        anchors.right: parent.right
        y: row.isTextWrap ? label.height + 2 : 0
        width: Math.min(Math.max(60, Math.ceil(shown.implicitWidth)), row.width)
        height: 32
        leftPadding: 0
        rightPadding: 0
        font { family: KorUI.fontFamily; pixelSize: 13 }
        onCurrentIndexChanged: row.currentIndexChanged()

        // Without the list, keys would also reach its disabled entries.
        Keys.onPressed: event => {
            event.accepted = !popup.visible && (event.key === Qt.Key_Up || event.key === Qt.Key_Down)
            if (event.accepted)
                popup.open()
        }
        Keys.onReleased: event => event.accepted = popup.visible && row.disableItemLsit.includes(highlightedIndex)

        indicator: KorIconText {
            anchors { right: parent.right; rightMargin: 8; verticalCenter: parent.verticalCenter }
            width: 10
            height: 10
            rotation: 180
            text: KorIcon.iconAArrowUpLine15
            colorNormal: KorUI.text02
        }
        contentItem: CustomText {
            id: shown
            leftPadding: box.mirrored ? 22 : 8
            rightPadding: box.mirrored ? 8 : 22
            text: box.displayText
            font: box.font
            colorNormal: KorUI.text02
            colorHover: KorUI.text02
            colorDisable: KorUI.text04
            truncatedToolTipEnabled: true
        }
        background: Rectangle {
            radius: 6
            color: "transparent"
            border { width: box.hovered || box.visualFocus ? 1 : 0; color: KorUI.border01 }
        }
        popup: CustomPopup {
            x: KorUI.mirroredX(box.width - width, width, box.width)
            y: box.height + 8
            width: row.maxItemWidth + (row.showHelpIcon ? 20 : 0)
            height: Math.min(contentItem.implicitHeight + 16, 144)
            topPadding: 8
            bottomPadding: 8
            cusRadius: 8

            contentItem: ListView {
                implicitHeight: contentHeight
                clip: true
                boundsBehavior: Flickable.StopAtBounds
                model: box.delegateModel
                currentIndex: box.highlightedIndex
                highlightMoveDuration: 0
                ScrollIndicator.vertical: ScrollIndicator {}
            }
        }
        delegate: ItemDelegate {
            id: entry
            required property int index
            required property var modelData
            readonly property real textWidth: Math.min(Math.max(Math.ceil(entryText.implicitWidth), 60), 296)

            width: ListView.view?.width ?? 0
            height: entryText.implicitHeight + 12
            enabled: !row.disableItemLsit.includes(index)
            highlighted: index === box.highlightedIndex
            onTextWidthChanged: row.maxItemWidth = Math.max(row.maxItemWidth, textWidth + 24)
            Component.onCompleted: row.maxItemWidth = Math.max(row.maxItemWidth, textWidth + 24)

            contentItem: null
            background: Item {
                Rectangle {
                    anchors { fill: parent; leftMargin: 6; rightMargin: 6 }
                    radius: 4
                    color: entry.pressed ? KorUI.block01
                           : entry.hovered || entry.highlighted ? KorUI.block02 : KorUI.bg03
                }
                CustomText {
                    id: entryText
                    anchors { left: parent.left; leftMargin: 12 }
                    width: parent.width - 24 - (row.showHelpIcon ? 20 : 0)
                    height: parent.height
                    text: entry.modelData
                    font: box.font
                    horizontalAlignment: Text.AlignLeft
                    colorDisable: KorUI.text02
                    truncatedToolTipEnabled: true
                }
                KorIconText {
                    anchors { right: parent.right; rightMargin: 12; verticalCenter: parent.verticalCenter }
                    width: 14
                    height: 14
                    visible: row.showHelpIcon
                    text: KorIcon.iconBangzhu1
                    colorNormal: KorUI.text03

                    HoverHandler { id: entryHelp }
                    CustomToolTip {
                        visible: entryHelp.hovered && text !== ""
                        text: row.helpToolTipTexts[entry.index] ?? ""
                    }
                }
            }
        }
    }
}
