import QtQuick
import KorIcon 1.0
import KorUI 1.0
import "../../../custom"

/// A line of one of the overlays' menus.
MenuEntry {
    id: row

    /// One of KorIcon, before the text; may be empty.
    property string glyph
    /// This row is the chosen one.
    property bool current: false
    property color textColor: KorUI.text01
    property real startPadding: glyph === "" ? 8 : 32
    readonly property real endPadding: current ? 28 : 8

    implicitWidth: Math.ceil(implicitContentWidth) + leftPadding + rightPadding
    implicitHeight: 32
    leftPadding: mirrored ? endPadding : startPadding
    rightPadding: mirrored ? startPadding : endPadding
    verticalPadding: 0
    Accessible.role: Accessible.MenuItem
    Accessible.name: text

    background: Rectangle {
        radius: 6
        color: row.enabled && (row.hovered || row.visualFocus) ? KorUI.block02 : "transparent"
    }
    contentItem: CustomText {
        text: row.text
        font.pixelSize: 13
        horizontalAlignment: Text.AlignLeft
        colorNormal: row.textColor
        colorDisable: KorUI.text05
    }

    KorIconText {
        anchors { left: parent.left; leftMargin: 8; verticalCenter: parent.verticalCenter }
        width: 16
        height: 16
        text: row.glyph
        colorNormal: KorUI.text02
    }
    KorIconText {
        anchors { right: parent.right; rightMargin: 8; verticalCenter: parent.verticalCenter }
        width: 16
        height: 16
        visible: row.current
        text: KorIcon.iconDuigou
        colorNormal: KorUI.brandText
    }
}
