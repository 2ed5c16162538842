import QtQuick
import QtQuick.Controls.Basic
import KorUI 1.0
import "../../custom"

/// A round button that can be seen on any picture. Its `text` is its name for screen readers.
AbstractButton {
    id: button

    /// One of KorIcon.
    property string glyph
    /// The button that the view recommends.
    property bool primary: false

    implicitWidth: 28
    implicitHeight: implicitWidth
    hoverEnabled: true
    focusPolicy: Qt.TabFocus
    Accessible.role: Accessible.Button
    Accessible.name: text

    background: Rectangle {
        radius: width / 2
        color: button.primary ? (button.hovered ? KorUI.brandHover : KorUI.brandGreen)
                              : (button.hovered ? KorUI.mask02 : KorUI.mask01)
        border { width: button.visualFocus ? 1 : 0; color: KorUI.white100 }
    }

    KorIconText {
        anchors.centerIn: parent
        width: 16
        height: 16
        text: button.glyph
        colorNormal: button.primary ? KorUI.black : KorUI.white100
    }
}
