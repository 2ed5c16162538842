import QtQuick
import KorTS 1.0
import KorUI 1.0

/// Says that HDR is switched on; struck through while the format leaves it without effect.
Rectangle {
    id: mark

    /// The present format has HDR.
    property bool working: true

    width: 32
    height: 32
    radius: 8
    color: KorUI.mask01

    Text {
        anchors.centerIn: parent
        text: TS.korTr("right_img_hdr")
        color: mark.working ? KorUI.white100 : KorUI.white70
        font { family: KorUI.fontFamily; pixelSize: 10; bold: true }
    }
    Rectangle {
        anchors.centerIn: parent
        width: 30
        height: 1.5
        rotation: 45
        antialiasing: true
        visible: !mark.working
        color: KorUI.white100
    }
}
