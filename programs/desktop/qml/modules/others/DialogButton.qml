import QtQuick
import KorUI 1.0
import "../../custom"

/// A button of a sheet or of the preferences, as wide as its text.
CustomButton {
    /// The button that the view recommends.
    property bool primary: false

    implicitWidth: Math.max(96, Math.ceil(implicitContentWidth) + leftPadding + rightPadding)
    implicitHeight: 36
    horizontalPadding: 0
    font.pixelSize: 13
    bgRadius: 10
    bgColor: primary ? KorUI.brandGreen : KorUI.block02
    bgColorHover: primary ? KorUI.brandHover : KorUI.block03
    bgColorDisable: KorUI.block01
    txtColor: primary ? KorUI.black : KorUI.text01
    txtColorDisable: KorUI.text04

    HoverHandler { cursorShape: Qt.PointingHandCursor }
}
