import QtQuick
import KorUI 1.0
import "../../custom"

/// The line above a group of tiles.
CustomText {
    width: parent.width
    font.pixelSize: 13
    horizontalAlignment: Text.AlignLeft
    colorDisable: KorUI.text04
}
