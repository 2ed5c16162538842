import QtQuick
import KorIcon 1.0
import KorUI 1.0

/// A small question mark that explains what stands before it.
KorIconText {
    /// What the tooltip says.
    property alias help: hint.text

    width: 14
    height: 14
    text: KorIcon.iconBangzhu1
    hovered: hint.hovered
    colorNormal: KorUI.text03
    colorHover: KorUI.text01
    Accessible.description: help

    Hint {
        id: hint
        delay: 0
    }
}
