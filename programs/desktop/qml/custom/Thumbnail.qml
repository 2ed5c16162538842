import QtQuick
import KorUI 1.0

/// A small square picture with round corners, as one of several to choose from.
Rectangle {
    id: thumbnail

    property alias source: picture.source
    property bool chosen: false
    property bool pointed: false
    /// The keyboard is on it, which shows beside the mark of a chosen one.
    property bool focused: false

    implicitWidth: 49
    implicitHeight: 49
    radius: 10
    color: KorUI.block01

    Image {
        id: picture
        anchors.fill: parent
        sourceSize { width: 2 * width; height: 2 * height }
        fillMode: Image.PreserveAspectCrop
        cache: false
        asynchronous: true
        layer.enabled: status === Image.Ready && GraphicsInfo.api !== GraphicsInfo.Software
        layer.effect: RoundMask {}
    }
    Rectangle {
        anchors { fill: parent; margins: -3 }
        visible: thumbnail.chosen || thumbnail.pointed || thumbnail.focused
        radius: thumbnail.radius + 3
        color: "transparent"
        border { width: thumbnail.chosen ? 2 : 1; color: thumbnail.chosen ? KorUI.brandGreen : KorUI.border03 }

        Rectangle {
            anchors { fill: parent; margins: 2 }
            visible: thumbnail.focused
            radius: parent.radius - 2
            color: "transparent"
            border { width: 1; color: KorUI.text01 }
        }
    }
}
