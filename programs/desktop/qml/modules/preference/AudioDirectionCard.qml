import QtQuick
import QtQuick.Controls.Basic
import KorTS 1.0
import KorUI 1.0
import Webcam 1.0
import "../../custom"

/// One way in which a camera of the third generation listens.
AbstractButton {
    id: card

    /// The camera's number for it.
    required property int index
    /// "standard", "wide", "focus" or "music": the stem of its texts and pictures.
    required property string modelData

    readonly property CameraKorva camera: Zeruzezera.camera
    readonly property bool current: camera?.audioDirectionMode === index
    readonly property bool available: modelData === "music" || !Previewer.is4kVertical

    function choose() {
        if (available && camera)
            camera.audioDirectionMode = index
    }

    implicitHeight: 72
    opacity: available ? 1 : 0.45
    text: TS.korTr(modelData + "_mode")
    onClicked: choose()

    background: Rectangle {
        radius: 10
        color: card.available && card.hovered ? KorUI.block02 : KorUI.block01
        border { width: card.current || card.visualFocus ? 1 : 0; color: card.current ? KorUI.brandGreen : KorUI.text04 }
    }

    Column {
        anchors { left: parent.left; right: picture.left; margins: 16; verticalCenter: parent.verticalCenter }
        spacing: 4

        RadioOption {
            anchors.left: parent.left
            enabled: card.available
            focusPolicy: Qt.NoFocus
            text: card.text
            current: card.current
            onChosen: card.choose()
        }
        Text {
            anchors { left: parent.left; leftMargin: 24; right: parent.right }
            text: TS.korTr(card.modelData + "_mode.text")
            wrapMode: Text.Wrap
            color: KorUI.text03
            font { family: KorUI.fontFamily; pixelSize: 12 }
        }
    }
    Image {
        id: picture
        anchors { right: parent.right; margins: 6; verticalCenter: parent.verticalCenter }
        width: 100
        height: 60
        source: `qrc:/image/images/audio/${KorUI.isLightMode ? "Light" : "Dark"}/`
                + `${card.camera?.isHostCamera ? "host" : "ptz"}_${card.modelData}.png`
    }
    Hint {
        text: card.available ? "" : TS.korTr(card.modelData + "_mode_disable")

        HoverHandler { cursorShape: card.available ? Qt.ArrowCursor : Qt.ForbiddenCursor }
    }
}
