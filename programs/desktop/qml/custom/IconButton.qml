import QtQuick
import QtQuick.Controls.Basic
import KorUI 1.0

/// A glyph on a plate that shows under the pointer. Its `text` is its tooltip and its name for screen readers.
AbstractButton {
    id: button

    /// One of KorIcon.
    property string glyph
    property int glyphSize: 16
    property bool hasToolTip: true
    /// Shows the plate although the pointer is elsewhere.
    property bool highlighted: false
    /// What it stands for is switched on.
    property bool lit: false
    property real radius: KorUI.radiusStandard

    implicitWidth: KorUI.heightStandardBtn
    implicitHeight: KorUI.heightStandardBtn
    hoverEnabled: true
    focusPolicy: Qt.TabFocus
    Accessible.role: Accessible.Button
    Accessible.name: text

    background: Rectangle {
        radius: button.radius
        color: button.pressed ? KorUI.block01 : button.hovered || button.highlighted ? KorUI.block02 : "transparent"
        border { width: button.visualFocus ? 1 : 0; color: KorUI.brandGreen }
    }

    KorIconText {
        anchors.centerIn: parent
        width: button.glyphSize
        height: button.glyphSize
        text: button.glyph
        hovered: button.hovered || button.highlighted
        colorNormal: button.lit ? KorUI.brandText : KorUI.text02
        colorHover: button.lit ? KorUI.brandText : KorUI.text01
    }
    Hint {
        text: button.hasToolTip && button.enabled && !button.highlighted ? button.text : ""
        below: true
    }
}
