pragma ComponentBehavior: Bound

import QtQuick
import QtQuick.Controls.Basic
import KorIcon 1.0
import KorUI 1.0
import "../custom"

/// A text button that opens a list under itself, or the pop-up that it is given, which places itself.
ComboBox {
    id: box

    property bool working: false
    readonly property bool textTruncate: label.truncated
    /// Made when it is first needed.
    property Component popupContent: null
    property bool contentMade: false

    /// The pop-up, with the given one made if it isn't there yet.
    function madePopup() {
        if (popupContent && !contentMade) {
            contentMade = true
            popup = popupContent.incubateObject(box, {}, Qt.Synchronous).object
        }
        return popup
    }

    padding: 0
    indicator: null
    font { family: KorUI.fontFamily; pixelSize: 12 }

    contentItem: Item {
        implicitWidth: label.implicitWidth + 23
        implicitHeight: 20

        CustomText {
            id: label
            anchors { horizontalCenter: parent.horizontalCenter; horizontalCenterOffset: -(arrow.width + 3) / 2 }
            width: Math.min(Math.ceil(implicitWidth), parent.width - 23)
            height: parent.height
            text: box.displayText
            font: box.font
            colorNormal: box.working || box.hovered ? KorUI.text01 : KorUI.text03
            colorHover: colorNormal
            colorDisable: KorUI.text05
            truncatedToolTipEnabled: true
        }
        KorIconText {
            id: arrow
            anchors { left: label.right; leftMargin: 3; verticalCenter: parent.verticalCenter }
            width: 10
            height: 10
            text: KorIcon.iconAArrowUpLine15
            colorNormal: label.colorNormal
        }
    }
    background: Rectangle {
        radius: 6
        color: box.hovered || box.visualFocus ? KorUI.overlay02 : "transparent"
    }
    popup: CustomPopup {
        x: (box.width - width) / 2
        y: box.height + 4
        width: 160
        height: Math.min(contentItem.implicitHeight + 16, 256)
        padding: 8

        contentItem: ListView {
            implicitHeight: contentHeight
            clip: true
            boundsBehavior: Flickable.StopAtBounds
            model: box.delegateModel
            currentIndex: box.highlightedIndex
            highlightMoveDuration: 0
        }
    }
    delegate: DropDownEntry {
        required property int index
        required property var modelData

        width: ListView.view?.width ?? 0
        text: modelData
        current: index === box.currentIndex
        highlighted: index === box.highlightedIndex
    }

    onPressedChanged: if (pressed) madePopup()
}
