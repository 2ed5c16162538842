import QtQuick
import KorTS 1.0
import KorUI 1.0
import Webcam 1.0

/// Lies over the picture and tells, once, that dragging it turns the camera and that the wheel zooms.
Item {
    id: guide

    signal gotItClicked()

    implicitWidth: 1120
    implicitHeight: 630

    component Hint: Column {
        id: hint

        /// The picture's name without that of the theme.
        property string picture
        property alias text: caption.text

        width: 240
        spacing: 8

        Image {
            anchors.horizontalCenter: parent.horizontalCenter
            width: 160
            height: 160
            source: `qrc:/image/${hint.picture}${KorUI.isLightMode ? "Light" : "Dark"}`
            mipmap: true
        }
        Text {
            id: caption
            width: parent.width
            horizontalAlignment: Text.AlignHCenter
            wrapMode: Text.Wrap
            color: KorUI.text01
            font { family: KorUI.fontFamily; pixelSize: 14; weight: Font.Medium }
        }
    }

    Rectangle {
        anchors.fill: parent
        opacity: 0.8
        color: KorUI.bg01
    }
    MouseArea {
        anchors.fill: parent
        acceptedButtons: Qt.AllButtons
        onWheel: wheel => wheel.accepted = true
    }
    Column {
        anchors.centerIn: parent
        spacing: 40

        Row {
            spacing: 48

            Hint { picture: "drag"; text: TS.korTr("drag_mouse_preview_gimbal") }
            Hint { picture: "wheel"; text: TS.korTr("scroll_mouse_preview_zoom") }
        }
        GuideButton {
            anchors.horizontalCenter: parent.horizontalCenter
            width: Math.max(120, implicitWidth)
            text: TS.korTr("Got it")
            onClicked: {
                Settings.setDragGuideDisabled()
                guide.gotItClicked()
            }
        }
    }
}
