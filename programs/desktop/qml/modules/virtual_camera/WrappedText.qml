import QtQuick
import KorUI 1.0

/// An explanation as wide as its parent, over as many lines as it needs.
Text {
    width: parent.width
    color: KorUI.text02
    font { family: KorUI.fontFamily; pixelSize: 12 }
    lineHeight: 1.1
    wrapMode: Text.Wrap
}
