import QtQuick
import QtQuick.Layouts
import KorIcon 1.0
import KorTS 1.0
import KorUI 1.0
import "../../custom"

/// A line of a menu or a panel that leads to an editor, and says whether what is set there is in use.
MenuEntry {
    id: entry

    /// The tooltip of its question mark.
    property alias help: mark.help
    /// The camera heeds what the editor sets.
    property bool inUse: false

    width: parent.width
    height: 36
    leftPadding: mirrored ? 4 : 8
    rightPadding: mirrored ? 8 : 4
    verticalPadding: 0

    background: Rectangle {
        radius: KorUI.radiusStandard
        color: entry.hovered || entry.visualFocus ? KorUI.block01 : "transparent"
    }
    contentItem: RowLayout {
        spacing: 4

        CustomText {
            Layout.fillWidth: true
            Layout.maximumWidth: Math.ceil(implicitWidth)
            text: entry.text
            font.pixelSize: 13
            colorNormal: entry.hovered ? KorUI.text01 : KorUI.text02
        }
        HelpMark {
            id: mark
            Layout.preferredWidth: 14
            Layout.preferredHeight: 14
        }
        CustomText {
            Layout.fillWidth: true
            text: entry.inUse ? TS.korTr("on") : TS.korTr("off")
            horizontalAlignment: Text.AlignRight
            colorNormal: entry.inUse ? KorUI.brandText : KorUI.text04
        }
        KorIconText {
            text: KorUI.rightToLeft ? KorIcon.iconXiangzuo : KorIcon.iconXiangyou
            font.pixelSize: 16
            colorNormal: KorUI.text04
        }
    }
}
