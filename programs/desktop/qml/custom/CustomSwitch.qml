import QtQuick
import QtQuick.Controls.Basic
import KorUI 1.0

Switch {
    id: toggle

    property alias color: track.color
    property alias dotColor: dot.color

    padding: 0
    implicitWidth: 28
    implicitHeight: 16

    indicator: Rectangle {
        id: track
        width: toggle.width
        height: toggle.height
        radius: height / 2
        color: toggle.enabled ? KorUI.border02 : KorUI.text04
        border { width: toggle.visualFocus ? 1 : 0; color: KorUI.text03 }

        Behavior on color {
            ColorAnimation { duration: KorUI.durationAnimationNormal }
        }

        Rectangle {
            anchors.fill: parent
            radius: parent.radius
            opacity: toggle.enabled && toggle.checked ? 1 : 0
            gradient: Gradient {
                orientation: Gradient.Horizontal
                GradientStop { position: 0; color: "#00E9B4" }
                GradientStop { position: 1; color: "#35DB5D" }
            }

            Behavior on opacity {
                NumberAnimation { duration: KorUI.durationAnimationNormal }
            }
        }
        Rectangle {
            id: dot
            x: toggle.checked !== toggle.mirrored ? track.width - width - 2 : 2
            y: 2
            width: height
            height: track.height - 4
            radius: height / 2
            color: KorUI.white100

            Behavior on x {
                NumberAnimation { duration: KorUI.durationAnimationFast }
            }
        }
    }
    contentItem: null
}
