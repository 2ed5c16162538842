import QtQuick
import QtQuick.Layouts
import KorUI 1.0
import "../../custom"

/// A title with a description below, perhaps after a picture; what is put into it follows on the right.
RowLayout {
    id: line

    /// The address of the picture; none when empty.
    property string picture
    property string title
    property string description

    spacing: 12

    Image {
        Layout.preferredWidth: 48
        Layout.preferredHeight: 48
        visible: line.picture !== ""
        source: line.picture
        fillMode: Image.PreserveAspectFit
        mipmap: true
    }
    ColumnLayout {
        spacing: 4

        Text {
            id: heading
            Layout.fillWidth: true
            text: line.title
            textFormat: Text.PlainText
            elide: Text.ElideRight
            horizontalAlignment: Text.AlignLeft
            color: KorUI.text01
            font { family: KorUI.fontFamily; pixelSize: 14; weight: Font.Medium }

            HoverHandler { id: pointer }
            CustomToolTip {
                visible: pointer.hovered && heading.truncated
                text: line.title
            }
        }
        Text {
            Layout.fillWidth: true
            visible: line.description !== ""
            // A version at its beginning would else make all of it read from the left.
            text: (KorUI.rightToLeft ? "\u200F" : "") + line.description
            horizontalAlignment: Text.AlignLeft
            textFormat: Text.PlainText
            wrapMode: Text.Wrap
            color: KorUI.text03
            font { family: KorUI.fontFamily; pixelSize: 12 }
        }
    }
}
