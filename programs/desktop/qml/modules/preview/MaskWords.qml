pragma ComponentBehavior: Bound

import QtQuick
import KorUI 1.0

/// A title with a line under it, across the top of the preview area.
Column {
    id: words

    property alias title: heading.text
    property alias titleFont: heading.font
    property alias description: line.text

    x: 80
    width: parent.width - 2 * x
    spacing: 12

    Behavior on y {
        NumberAnimation { duration: KorUI.durationAnimationSlow; easing.type: Easing.OutCubic }
    }

    component Line: Text {
        width: words.width
        visible: text !== ""
        horizontalAlignment: Text.AlignHCenter
        wrapMode: Text.Wrap
        textFormat: Text.PlainText
        font.family: KorUI.fontFamily
    }

    Line {
        id: heading
        color: KorUI.text01
        font { pixelSize: 16; bold: true }
    }
    Line {
        id: line
        color: KorUI.text03
        font.pixelSize: 14
    }
}
