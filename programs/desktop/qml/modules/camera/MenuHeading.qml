import QtQuick
import KorUI 1.0
import "../../custom"

/// The small heading over a list of a menu.
CustomText {
    height: 28
    leftPadding: 8
    horizontalAlignment: Text.AlignLeft
    colorNormal: KorUI.text04
    colorDisable: KorUI.text04
}
