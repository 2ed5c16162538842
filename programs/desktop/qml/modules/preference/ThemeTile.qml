import QtQuick
import QtQuick.Controls.Basic
import KorUI 1.0
import Webcam 1.0

/// A picture of a theme with its name; a click chooses the theme.
AbstractButton {
    id: tile

    /// One of Zeruzezera's colour modes.
    required property int mode
    required property url picture
    readonly property bool chosen: Zeruzezera.uiColorMode === mode

    padding: 4
    hoverEnabled: true
    focusPolicy: Qt.TabFocus
    Accessible.role: Accessible.RadioButton
    Accessible.name: text
    Accessible.checked: chosen
    onClicked: Zeruzezera.uiColorMode = mode

    background: Rectangle {
        height: preview.height + 2 * tile.padding
        radius: 10 + tile.padding
        color: "transparent"
        border.width: tile.chosen || tile.hovered || tile.visualFocus ? 2 : 0
        border.color: tile.chosen ? KorUI.brandGreen : KorUI.border03
    }
    contentItem: Column {
        spacing: 10

        Image {
            id: preview
            width: 125
            height: 94
            source: tile.picture
            mipmap: true
        }
        Text {
            width: preview.width
            height: 18
            text: tile.text
            horizontalAlignment: Text.AlignHCenter
            elide: Text.ElideRight
            color: tile.chosen ? KorUI.text01 : KorUI.text03
            font { family: KorUI.fontFamily; pixelSize: 13 }
        }
    }
}
