import QtQuick
import KorTS 1.0
import KorUI 1.0
import "../../../custom"

/// The usual colours for a text, and the ways to others.
OverlayToolbarMenu {
    id: menu

    signal moreColorsClicked()

    width: 264
    padding: 8

    contentItem: Column {
        spacing: 8

        CustomText {
            width: menu.availableWidth
            height: KorUI.heightStandardBtn
            leftPadding: 8
            rightPadding: 8
            text: TS.korTr("text_overlay_font_color")
            font { pixelSize: 13; weight: Font.Medium }
            horizontalAlignment: Text.AlignLeft

            OverlayPipette { anchors.right: parent.right }
        }
        Row {
            anchors { left: parent.left; leftMargin: 7 }
            spacing: 11

            Repeater {
                model: ["#FFFFFF", "#000000", "#FF6B8A", "#FFA947", "#23F29B", "#4CCCFF", "#A97DFF"]

                OverlayColorSwatch {
                    required property string modelData

                    color: modelData
                }
            }
        }
        OverlayMenuRow {
            width: menu.availableWidth
            startPadding: 36
            text: TS.korTr("more_colors")
            onClicked: menu.moreColorsClicked()

            Image {
                anchors { left: parent.left; leftMargin: 8; verticalCenter: parent.verticalCenter }
                width: 20
                height: 20
                source: "qrc:/image/images/overlay/color_pick.png"
            }
        }
    }
}
