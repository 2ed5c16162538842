import QtQuick
import QtQuick.Controls.Basic
import KorUI 1.0
import "../../custom"

/// A glyph over a word: sets one kind of mark.
AbstractButton {
    id: button

    /// One of KorIcon.
    property string glyph
    /// The tooltip, where it tells more than the word.
    property string hint

    implicitHeight: 56
    hoverEnabled: true
    focusPolicy: Qt.TabFocus
    Accessible.name: hint || text

    background: Rectangle {
        radius: KorUI.radiusStandard
        color: button.pressed ? KorUI.block03 : button.hovered || button.checked ? KorUI.block02 : KorUI.block01
        border { width: button.visualFocus ? 1 : 0; color: KorUI.brandGreen }
    }

    KorIconText {
        anchors.horizontalCenter: parent.horizontalCenter
        y: 9
        width: 20
        height: 20
        text: button.glyph
    }
    CustomText {
        anchors { left: parent.left; right: parent.right; bottom: parent.bottom; margins: 2; bottomMargin: 6 }
        text: button.text
        colorNormal: KorUI.text02
    }
    Hint { text: button.hint }
}
