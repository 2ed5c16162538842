import QtQuick
import QtQuick.Controls.Basic
import KorUI 1.0
import "../../custom"

/// One of several effects to choose from, shown by a picture or a glyph. Its `text` is its name for screen readers.
AbstractButton {
    id: tile

    property alias source: thumbnail.source
    /// One of KorIcon, in the place of a picture.
    property string glyph
    property bool chosen: false
    /// The effect is chosen, but not at work now.
    property bool resting: false
    /// When false, the tile looks as if it can't be chosen, but still shows its hint.
    property bool available: true
    /// Its tooltip.
    property alias hint: tooltip.text
    /// Shows the text under the picture.
    property bool captioned: false
    readonly property alias face: thumbnail

    implicitWidth: 49
    implicitHeight: captioned ? 69 : 50
    hoverEnabled: true
    focusPolicy: Qt.TabFocus
    Accessible.role: Accessible.RadioButton
    Accessible.name: text
    Accessible.checked: chosen

    Thumbnail {
        id: thumbnail
        width: tile.width
        height: tile.captioned ? 50 : tile.height
        opacity: tile.enabled && tile.available ? 1 : 0.45
        chosen: tile.chosen && !tile.resting
        pointed: tile.chosen || tile.available && tile.hovered
        focused: tile.visualFocus

        KorIconText {
            anchors.centerIn: parent
            width: 20
            height: 20
            text: tile.glyph
            hovered: tile.hovered && tile.available
            colorNormal: KorUI.text03
            colorHover: KorUI.text01
        }
    }
    CustomText {
        anchors { horizontalCenter: parent.horizontalCenter; bottom: parent.bottom }
        width: tile.width + 12
        visible: tile.captioned
        text: tile.captioned ? tile.text : ""
        font.pixelSize: 11
        minimumPixelSize: 10
        fontSizeMode: Text.HorizontalFit
        colorNormal: !tile.available ? KorUI.text05 : tile.chosen ? KorUI.text01 : KorUI.text03
        truncatedToolTipEnabled: true
    }
    Hint { id: tooltip }
}
