import QtQuick
import QtQuick.Controls.Basic
import KorUI 1.0
import "../../custom"

/// The green button for what the user most likely does next: a glyph and a text.
AbstractButton {
    id: button

    /// One of KorIcon.
    property string glyph

    implicitWidth: Math.max(112, words.implicitWidth + 2 * KorUI.marginLarge)
    implicitHeight: 36
    hoverEnabled: true
    focusPolicy: Qt.TabFocus
    Accessible.role: Accessible.Button
    Accessible.name: text

    background: Rectangle {
        radius: 10
        color: button.pressed ? Qt.darker(KorUI.brandGreen, 1.05)
                              : button.hovered ? Qt.lighter(KorUI.brandGreen, 1.05) : KorUI.brandGreen
        border { width: button.visualFocus ? 1 : 0; color: KorUI.text01 }
    }

    Row {
        id: words
        anchors.centerIn: parent
        spacing: 6

        KorIconText {
            anchors.verticalCenter: parent.verticalCenter
            width: 18
            height: 18
            text: button.glyph
            colorNormal: KorUI.black
        }
        CustomText {
            anchors.verticalCenter: parent.verticalCenter
            text: button.text
            font { pixelSize: 14; weight: Font.Medium }
            colorNormal: KorUI.black
        }
    }
    HoverHandler { cursorShape: Qt.PointingHandCursor }
}
