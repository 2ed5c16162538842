import QtQuick
import KorUI 1.0
import "../../../custom"

/// A small text that can be clicked.
CustomButton {
    implicitHeight: 20
    horizontalPadding: 0
    textPadding: 0
    font.pixelSize: 12
    txtColor: KorUI.brandText
    txtColorHover: KorUI.brandGreen

    HoverHandler { cursorShape: Qt.PointingHandCursor }
}
