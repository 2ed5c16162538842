import QtQuick
import QtQuick.Controls.Basic
import KorUI 1.0
import Webcam 1.0
import "../../custom"

/// One choice of how much of a person AI zoom keeps in the picture.
AbstractButton {
    id: tile

    /// The camera's number for it.
    required property int composition
    /// The name of its picture.
    required property string picture

    readonly property bool current: enabled && Zeruzezera.camera?.compositionType === composition

    implicitWidth: Zeruzezera.camera?.isHostCamera ? 102 : 64
    implicitHeight: 70
    onClicked: Zeruzezera.camera.compositionType = composition

    background: Item {
        Image {
            width: parent.width
            height: 48
            source: `qrc:/image/images/more/aizoom/${KorUI.isLightMode ? "Light" : "Dark"}/${tile.picture}.png`

            Rectangle {
                anchors.fill: parent
                radius: 10
                color: "transparent"
                border {
                    width: tile.current ? 2 : 1
                    color: tile.current ? KorUI.brandGreen
                           : tile.enabled && (tile.hovered || tile.visualFocus) ? KorUI.text04 : KorUI.border01
                }
            }
        }
        CustomText {
            x: -5
            y: 52
            width: parent.width + 10
            text: tile.text
            font.pixelSize: 11
            colorNormal: tile.current ? KorUI.text01 : KorUI.text03
            colorDisable: KorUI.text05
            truncatedToolTipEnabled: true
        }
    }
}
