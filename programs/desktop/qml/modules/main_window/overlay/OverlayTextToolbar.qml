pragma ComponentBehavior: Bound

import QtQuick
import KorIcon 1.0
import KorTS 1.0
import KorUI 1.0
import Webcam 1.0 as Webcam
import "../../../custom"

/// The words and the look of the selected text.
OverlayToolbar {
    id: bar

    /// The colour window outlasts a drag and the picking of a colour, during which the toolbar hides.
    readonly property bool keepsColorWindow: Webcam.OverlayViewModel.selectedType === Webcam.OverlayKind.Text
                                             && Webcam.OverlayViewModel.selectedVisible
                                             && !Webcam.OverlayViewModel.selectedLocked
                                             && Webcam.Zeruzezera.mainWindowState !== Webcam.Zeruzezera.Away

    function toggleColorWindow() {
        if (!colorWindow.shown)
            colorWindow.made().moveToCorner()
        colorWindow.setShown(!colorWindow.shown)
    }

    implicitWidth: 500
    implicitHeight: words.y + words.height + 8
    onKeepsColorWindowChanged: if (!keepsColorWindow) colorWindow.close()

    Row {
        id: buttons
        anchors.horizontalCenter: parent.horizontalCenter
        y: 8
        spacing: 6

        OverlayFontButton { toolbar: bar }
        OverlayStepper {
            objectName: "fontSize"
            implicitWidth: 64
            text: TS.korTr("text_overlay_font_size")
            value: Webcam.OverlayViewModel.selectedFontSize
            from: Webcam.OverlayEditor.minOverlayFontSize
            to: Webcam.OverlayEditor.maxOverlayFontSize
            onStepped: wanted => Webcam.OverlayEditor.applyFontSize(wanted)
            onClicked: sizeMenu.toggle()

            OverlayToolbarMenu {
                id: sizeMenu
                toolbar: bar
                width: 96

                contentItem: Column {
                    Repeater {
                        model: [16, 20, 32, 48, 64, 96]

                        OverlayMenuRow {
                            required property int modelData

                            width: sizeMenu.availableWidth
                            text: modelData
                            current: modelData === Webcam.OverlayViewModel.selectedFontSize
                            onClicked: {
                                Webcam.OverlayEditor.applyFontSize(modelData)
                                sizeMenu.close()
                            }
                        }
                    }
                }
            }
        }
        OverlayToolbarDivider {}
        OverlayToolbarButton {
            text: TS.korTr("text_overlay_style_tooltip")
            glyph: KorIcon.iconWenziyangshi
            highlighted: styleMenu.visible
            lit: bold.lit || italic.lit || underline.lit
            onClicked: styleMenu.toggle()

            OverlayToolbarMenu {
                id: styleMenu
                toolbar: bar
                x: (parent.width - width) / 2
                horizontalPadding: 9
                verticalPadding: 7

                contentItem: Row {
                    spacing: 8

                    OverlayToolbarButton {
                        id: bold
                        text: TS.korTr("text_overlay_bold_tooltip")
                        glyph: KorIcon.iconBold
                        lit: Webcam.OverlayViewModel.selectedBold
                        onClicked: Webcam.OverlayEditor.applyStyle({ bold: !lit })
                    }
                    OverlayToolbarButton {
                        id: italic
                        text: TS.korTr("text_overlay_italic_tooltip")
                        glyph: KorIcon.iconItalics
                        lit: Webcam.OverlayViewModel.selectedItalic
                        onClicked: Webcam.OverlayEditor.applyStyle({ italic: !lit })
                    }
                    OverlayToolbarButton {
                        id: underline
                        text: TS.korTr("text_overlay_underline_tooltip")
                        glyph: KorIcon.iconUnderline
                        lit: Webcam.OverlayViewModel.selectedUnderline
                        onClicked: Webcam.OverlayEditor.applyStyle({ underline: !lit })
                    }
                }
            }
        }
        OverlayToolbarButton {
            text: TS.korTr("text_overlay_color_tooltip")
            highlighted: colorMenu.visible
            onClicked: colorMenu.toggle()

            // With a rim, since the colour may be that of the toolbar.
            Rectangle {
                anchors.centerIn: parent
                width: 16
                height: 16
                radius: 8
                color: Webcam.OverlayViewModel.selectedTextColor
                border { width: 1; color: KorUI.border03 }
            }
            OverlayColorMenu {
                id: colorMenu
                toolbar: bar
                x: (parent.width - width) / 2
                onMoreColorsClicked: bar.toggleColorWindow()
            }
        }
        OverlayArrangement { spacing: buttons.spacing }
    }
    OverlayTextContentEditor {
        id: words
        anchors { left: buttons.left; right: buttons.right; top: buttons.bottom; topMargin: 8 }
    }
    LazyPopup {
        id: colorWindow
        secondary: false

        TextOverlayColorWheelWindow {}
    }
}
