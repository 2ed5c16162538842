pragma ComponentBehavior: Bound

import QtQuick
import QtQuick.Controls.Basic
import KorIcon 1.0
import KorUI 1.0
import "../custom"

/// A drop-down list for many entries. It reports what the user wants; its owner sets currentIndex.
ComboBox {
    id: box

    /// The colour of the chosen entry in the list.
    property color currentColor: KorUI.text01

    signal selectIndex(int index)
    signal popupOpened()

    function choose(index) {
        selectIndex(index)
        popup.close()
    }

    implicitWidth: 200
    implicitHeight: 32
    leftPadding: 0
    rightPadding: 0
    font { family: KorUI.fontFamily; pixelSize: 13 }

    // The box would take over the highlighted entry by itself.
    Keys.onReleased: event => {
        event.accepted = event.key === Qt.Key_Space && popup.visible && highlightedIndex >= 0
        if (event.accepted)
            choose(highlightedIndex)
    }
    Keys.onPressed: event => {
        event.accepted = !popup.visible && (event.key === Qt.Key_Up || event.key === Qt.Key_Down)
        if (event.accepted)
            popup.open()
    }

    indicator: KorIconText {
        anchors { right: parent.right; rightMargin: 8; verticalCenter: parent.verticalCenter }
        width: 10
        height: 10
        text: KorIcon.iconArrowLine2
        rotation: box.popup.visible ? 180 : 0
        colorNormal: KorUI.text03
    }
    contentItem: CustomText {
        leftPadding: box.mirrored ? 26 : 8
        rightPadding: box.mirrored ? 8 : 26
        text: box.displayText
        font: box.font
        horizontalAlignment: Text.AlignLeft
        colorDisable: KorUI.text04
        truncatedToolTipEnabled: true
    }
    background: Rectangle {
        radius: KorUI.radiusStandard
        color: box.hovered ? KorUI.block02 : KorUI.block01
        border { width: box.visualFocus ? 1 : 0; color: KorUI.brandGreen }
    }
    popup: CustomPopup {
        y: box.height + 4
        width: box.width
        height: Math.min(contentItem.implicitHeight + 16, 256)
        padding: 8
        onOpened: {
            entries.positionViewAtIndex(box.currentIndex, ListView.Center)
            box.popupOpened()
        }

        contentItem: ListView {
            id: entries
            implicitHeight: contentHeight
            clip: true
            boundsBehavior: Flickable.StopAtBounds
            model: box.delegateModel
            currentIndex: box.highlightedIndex
            highlightMoveDuration: 0

            ScrollBar.vertical: ScrollBar {
                policy: size < 1 ? ScrollBar.AlwaysOn : ScrollBar.AlwaysOff
                padding: 0
                contentItem: Rectangle {
                    implicitWidth: 6
                    radius: 3
                    color: KorUI.border03
                }
            }
        }
    }
    // In an item of its own, the entry stays unknown to the box, which would select it by itself.
    delegate: Item {
        id: entry
        required property int index

        width: ListView.view?.width ?? 0
        height: 40

        DropDownEntry {
            width: parent.width
            text: box.textAt(entry.index)
            current: entry.index === box.currentIndex
            currentColor: box.currentColor
            highlighted: entry.index === box.highlightedIndex
            focusPolicy: Qt.NoFocus
            onClicked: box.choose(entry.index)
        }
    }
}
