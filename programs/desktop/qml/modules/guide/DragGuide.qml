import QtQuick
import KorTS 1.0
import KorUI 1.0
import Webcam 1.0

/// A card beside the controls of the view, which work meanwhile. It tells, once, that dragging the picture turns a camera
/// with a gimbal and that the wheel zooms.
Rectangle {
    id: guide

    signal gotItClicked()

    implicitWidth: content.implicitWidth + 32
    implicitHeight: content.implicitHeight + 32
    radius: 12
    color: KorUI.bg03

    component Hint: Column {
        id: hint

        /// The picture's name without that of the theme.
        property string picture
        property alias text: caption.text

        width: 136
        spacing: 4

        Image {
            anchors.horizontalCenter: parent.horizontalCenter
            width: 80
            height: 80
            source: `qrc:/image/${hint.picture}${KorUI.isLightMode ? "Light" : "Dark"}`
            mipmap: true
        }
        Text {
            id: caption
            width: parent.width
            horizontalAlignment: Text.AlignHCenter
            wrapMode: Text.Wrap
            color: KorUI.text01
            font { family: KorUI.fontFamily; pixelSize: 13 }
        }
    }

    // What lies under the card isn't meant.
    MouseArea {
        anchors.fill: parent
        acceptedButtons: Qt.AllButtons
        onWheel: wheel => wheel.accepted = true
    }
    Column {
        id: content
        anchors.centerIn: parent
        spacing: 16

        Row {
            anchors.horizontalCenter: parent.horizontalCenter
            spacing: 16

            Hint {
                visible: Zeruzezera.camera?.supportPTZDrag ?? false
                picture: "drag"
                text: TS.korTr("drag_mouse_preview_gimbal")
            }
            Hint { picture: "wheel"; text: TS.korTr("scroll_mouse_preview_zoom") }
        }
        GuideButton {
            anchors.horizontalCenter: parent.horizontalCenter
            implicitHeight: 32
            text: TS.korTr("Got it")
            onClicked: {
                Settings.setDragGuideDisabled()
                guide.gotItClicked()
            }
        }
    }
}
