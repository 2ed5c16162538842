import QtQuick
import KorIcon 1.0
import KorUI 1.0
import "../custom"

/// A line of a drop-down list.
MenuEntry {
    id: entry

    property bool current: false
    /// The colour of the text and the tick while this entry is the current one.
    property color currentColor: KorUI.text01
    property alias elide: label.elide

    implicitWidth: Math.ceil(label.implicitWidth) + label.anchors.leftMargin + label.anchors.rightMargin
    height: 40
    contentItem: null

    background: Rectangle {
        radius: 8
        color: entry.hovered || entry.pressed || entry.highlighted || entry.visualFocus ? KorUI.block01 : "transparent"

        CustomText {
            id: label
            anchors { fill: parent; leftMargin: 8; rightMargin: 32 }
            text: entry.text
            font.pixelSize: 13
            horizontalAlignment: Text.AlignLeft
            colorNormal: entry.current ? entry.currentColor
                       : entry.hovered || entry.pressed || entry.highlighted ? KorUI.text01 : KorUI.text02
            colorDisable: KorUI.text04
            truncatedToolTipEnabled: true
        }
        KorIconText {
            anchors { right: parent.right; rightMargin: 8; verticalCenter: parent.verticalCenter }
            width: 16
            height: 16
            visible: entry.current
            text: KorIcon.iconDuigou
            colorNormal: entry.currentColor
        }
    }
}
