import QtQuick
import KorUI 1.0
import "../../custom"

/// The button that leads on in a guide.
CustomButton {
    implicitWidth: Math.max(88, implicitContentWidth + leftPadding + rightPadding)
    implicitHeight: 36
    bgRadius: 10
    bgColor: KorUI.brandGreen
    bgColorHover: KorUI.brandHover
}
