pragma ComponentBehavior: Bound

import QtQuick
import QtQuick.Controls.Basic
import KorIcon 1.0
import KorTS 1.0
import KorUI 1.0
import Webcam 1.0 as Webcam
import "../../../custom"

/// Shows the selected text's font, and opens the list of all fonts, each in its own letters.
AbstractButton {
    id: button

    /// The toolbar that it is on.
    required property OverlayToolbar toolbar

    readonly property var fonts: Webcam.OverlayEditor.fontCatalog
    readonly property string family: Webcam.OverlayViewModel.selectedFontFamily
    readonly property int chosen: fonts.findIndex(font => font.family === family)

    objectName: "fontButton"
    implicitWidth: 150
    implicitHeight: KorUI.heightStandardBtn
    leftPadding: mirrored ? 24 : 8
    rightPadding: mirrored ? 8 : 24
    hoverEnabled: true
    focusPolicy: Qt.TabFocus
    text: fonts[chosen]?.label ?? family
    Accessible.role: Accessible.ComboBox
    Accessible.name: TS.korTr("text_overlay_font")
    onClicked: menu.toggle()

    background: Rectangle {
        radius: 6
        color: button.hovered || menu.visible ? KorUI.block02 : KorUI.block01
        border { width: button.visualFocus ? 1 : 0; color: KorUI.brandGreen }
    }
    contentItem: Webcam.FontSample {
        text: button.text
        fontPath: Webcam.OverlayViewModel.selectedFontPath
        color: KorUI.text01
        atRight: KorUI.rightToLeft
    }

    KorIconText {
        anchors { right: parent.right; rightMargin: 6; verticalCenter: parent.verticalCenter }
        width: 14
        height: 14
        text: menu.visible ? KorIcon.iconXiangshang : KorIcon.iconXiangxia
        colorNormal: KorUI.text03
    }
    OverlayToolbarMenu {
        id: menu
        toolbar: button.toolbar
        width: 240
        height: 240
        onOpened: list.positionViewAtIndex(button.chosen, ListView.Center)

        ListView {
            id: list
            objectName: "fontList"
            anchors.fill: parent
            clip: true
            cacheBuffer: 0  // Each row reads a font file.
            boundsBehavior: Flickable.StopAtBounds
            model: menu.visible ? button.fonts : []
            ScrollBar.vertical: ThinScrollBar { rightPadding: 0 }

            delegate: OverlayMenuRow {
                id: row

                required property var modelData

                x: KorUI.mirroredX(0, width, list.width)
                width: list.width - 10
                height: 36
                text: modelData.label
                current: modelData.family === button.family
                onClicked: {
                    Webcam.OverlayEditor.applyStyle({ fontFamily: modelData.family })
                    menu.close()
                }

                contentItem: Webcam.FontSample {
                    text: row.text
                    fontPath: row.modelData.path
                    color: KorUI.text01
                    atRight: KorUI.rightToLeft
                }
            }
        }
    }
}
