import QtQuick
import QtQuick.Layouts
import KorUI 1.0

/// A version and what is new in it. The texts come from a server, so nothing in them is taken for markup.
ColumnLayout {
    id: notes

    property string heading
    /// One text a line.
    property var lines: []

    spacing: 8

    component Plain: Text {
        Layout.fillWidth: true
        textFormat: Text.PlainText
        wrapMode: Text.Wrap
        font.family: KorUI.fontFamily
    }

    Plain {
        text: notes.heading
        color: KorUI.text01
        font { pixelSize: 13; weight: Font.Medium }
    }
    Plain {
        visible: text !== ""
        text: notes.lines.join("\n")
        lineHeight: 1.25
        color: KorUI.text03
        font.pixelSize: 12
    }
}
