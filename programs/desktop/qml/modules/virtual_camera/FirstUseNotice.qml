import QtQuick
import KorTS 1.0
import KorUI 1.0
import "../../custom"

/// Tells the user to choose the virtual camera in the video application.
Column {
    id: notice

    property alias title: heading.text

    signal understood()

    width: 480
    padding: 32
    spacing: 20

    WrappedText {
        id: heading
        width: picture.width
        color: KorUI.text01
        font { pixelSize: 16; bold: true }
    }
    Image {
        id: picture
        width: notice.width - 2 * notice.padding
        height: 208
        source: "qrc:/image/images/push_virtual.jpg"
        mipmap: true
        layer.enabled: GraphicsInfo.api !== GraphicsInfo.Software
        layer.effect: RoundMask {}
    }
    CustomButton {
        anchors.right: picture.right
        width: Math.max(150, implicitWidth)
        height: 36
        bgRadius: 10
        focus: true
        text: TS.korTr("Got it")
        bgColor: KorUI.brandGreen
        bgColorHover: KorUI.brandHover
        onClicked: notice.understood()
    }
}
