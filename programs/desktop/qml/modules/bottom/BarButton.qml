import QtQuick
import QtQuick.Controls.Basic
import KorUI 1.0
import "../../custom"

/// A small button of the bottom bar: a glyph with a tooltip. Two that touch form one rounded plate.
AbstractButton {
    id: button

    /// A glyph of KorIcon.
    property string glyph
    property real glyphSize: 20
    property color glyphColor: KorUI.text01
    /// What it does; the tooltip.
    property string hint
    /// Why it can't do so now; then this is the tooltip.
    property string obstacle
    /// The sides on which another button continues it.
    property bool joinedLeft: false
    property bool joinedRight: false
    /// Its menu is open.
    property bool expanded: false

    implicitWidth: 40
    implicitHeight: 36
    Accessible.name: hint
    Accessible.description: obstacle

    background: Item {
        clip: true

        Rectangle {
            anchors {
                fill: parent
                leftMargin: button.joinedLeft ? -radius : 0
                rightMargin: button.joinedRight ? -radius : 0
            }
            radius: KorUI.radiusStandard
            color: button.enabled && (button.hovered || button.expanded) ? KorUI.overlayHover : KorUI.overlay01
            border { width: button.visualFocus ? 1 : 0; color: KorUI.brandGreen }
        }
    }

    KorIconText {
        anchors.centerIn: parent
        width: button.glyphSize
        height: button.glyphSize
        text: button.glyph
        colorNormal: button.glyphColor
        colorDisable: KorUI.text05
    }
    Hint { text: button.expanded ? "" : button.obstacle || button.hint }
}
