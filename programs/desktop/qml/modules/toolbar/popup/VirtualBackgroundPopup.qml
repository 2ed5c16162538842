import QtQuick
import KorTS 1.0
import "../../../custom"

/// The toolbar's choice of a background. The toolbar keeps the edge in place that faces it.
CameraToolbarPopup {
    id: sheet

    width: 278
    height: Math.min(body.y + body.contentHeight, room)

    CustomText {
        anchors { left: parent.left; leftMargin: 20 }
        height: body.y
        text: TS.korTr("right_virtual_back")
        font { pixelSize: 16; weight: Font.Medium }
    }
    VirtualBackgroundComponent {
        id: body
        y: 52
        width: sheet.width
        height: sheet.height - y
    }
}
