import QtQuick
import QtQuick.Controls.Basic
import KorIcon 1.0
import KorTS 1.0
import "../../custom"

/// A sheet of settings above the player's lower bar, with a heading and a button that resets them.
CustomPopup {
    id: sheet

    property alias heading: headingText.text
    default property alias rows: column.data

    signal resetClicked()

    y: 8 - height
    margins: 12
    horizontalPadding: 16
    verticalPadding: 12
    focus: true
    stillClickable: parent
    closePolicy: Popup.CloseOnEscape | Popup.CloseOnPressOutsideParent
    cusRadius: 10
    shadowVerticalOffset: 2

    contentItem: Column {
        id: column
        spacing: 4

        Item {
            width: parent.width
            height: reset.height

            CustomText {
                id: headingText
                anchors { left: parent.left; right: reset.left; verticalCenter: parent.verticalCenter }
                font { pixelSize: 14; weight: Font.Medium }
                horizontalAlignment: Text.AlignLeft
                truncatedToolTipEnabled: true
            }
            IconButton {
                id: reset
                anchors { right: parent.right; rightMargin: -4 }
                glyph: KorIcon.iconZhongzhi1
                text: TS.korTr("reset")
                onClicked: sheet.resetClicked()
            }
        }
    }
}
