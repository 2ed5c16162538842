import QtQuick
import KorUI 1.0

/// A group of settings under its title.
Column {
    id: section

    property alias title: heading.text
    /// A line under the title.
    property alias hint: line.text

    width: parent.width
    spacing: 8

    Column {
        width: section.width
        bottomPadding: 2
        spacing: 4
        visible: heading.text !== ""

        Text {
            id: heading
            width: parent.width
            wrapMode: Text.Wrap
            color: KorUI.text01
            font { family: KorUI.fontFamily; pixelSize: 14; weight: Font.Medium }
        }
        Text {
            id: line
            width: parent.width
            visible: text !== ""
            wrapMode: Text.Wrap
            color: KorUI.text03
            font { family: KorUI.fontFamily; pixelSize: 12 }
        }
    }
}
