import QtQuick
import KorUI 1.0
import "../../custom"

/// The small heading over a list of a menu.
CustomText {
    height: 28
    leftPadding: KorUI.rightToLeft ? 0 : 8
    rightPadding: KorUI.rightToLeft ? 8 : 0
    horizontalAlignment: Text.AlignLeft
    colorNormal: KorUI.text04
    colorDisable: KorUI.text04
}
