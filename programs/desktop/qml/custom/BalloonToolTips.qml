import QtQuick
import QtQuick.Controls.Basic
import KorIcon 1.0
import KorTS 1.0
import KorUI 1.0

/// A tooltip that points at what it explains.
ToolTip {
    id: balloon

    property bool show: true
    property alias tooltipText: words.text
    property real bottomTriangleX: arroRight ? width - 16 : width / 2 - 5
    property bool arroRight: false

    leftPadding: 8
    rightPadding: 8
    topPadding: 4
    bottomPadding: 4
    contentWidth: Math.min(Math.ceil(words.implicitWidth), 304)
    contentHeight: Math.max(Math.ceil(words.implicitHeight), 24)

    contentItem: Item {
        Text {
            id: words
            width: 304
            height: balloon.contentHeight
            text: TS.korTr("bottom_preview_tip")
            color: KorUI.text01
            font { family: KorUI.fontFamily; pixelSize: 12 }
            horizontalAlignment: Text.AlignLeft
            verticalAlignment: Text.AlignVCenter
            wrapMode: Text.WordWrap
            maximumLineCount: 6
            elide: Text.ElideRight
        }
    }
    background: Rectangle {
        color: KorUI.bg03
        radius: 4

        KorIconText {
            x: balloon.bottomTriangleX
            y: balloon.height
            width: 10
            height: 4
            text: KorIcon.iconTooltips
            colorNormal: KorUI.bg03
        }
    }
}
