import QtQuick
import QtQuick.Controls.Basic
import KorUI 1.0

/// A label that may begin with a small picture.
Label {
    id: label

    property bool showPic: false
    property url picSource

    color: KorUI.text01
    font { family: KorUI.fontFamily; pixelSize: 14 }
    horizontalAlignment: Text.AlignLeft
    verticalAlignment: Text.AlignVCenter
    leftPadding: 1

    background: Item {
        visible: label.showPic

        Image {
            x: (label.height - width) / 2
            y: (label.height - height) / 2
            width: 20
            height: 15
            source: label.picSource
            asynchronous: true
            cache: false
        }
    }
}
