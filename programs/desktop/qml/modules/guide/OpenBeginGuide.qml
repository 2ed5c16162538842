import QtQuick
import KorIcon 1.0
import KorTS 1.0
import KorUI 1.0
import "../../custom"

/// The card with which the beginner guide begins, and the one with which it ends.
Rectangle {
    id: card

    property alias title: heading.text
    property alias description: words.text
    property alias buttonText: button.text
    /// One of the two is shown above the text.
    property url picture
    property url film

    signal accepted()
    signal dismissed()

    width: 480
    height: column.y + column.height + 24
    radius: 12
    color: KorUI.bg03
    onVisibleChanged: button.focus = visible

    Item {
        id: stage
        x: 8
        y: 8
        width: parent.width - 2 * x
        height: width / 2
        layer.enabled: GraphicsInfo.api !== GraphicsInfo.Software
        layer.effect: RoundMask { corner: 8 }

        Image {
            anchors.fill: parent
            source: card.picture
            fillMode: Image.PreserveAspectCrop
            asynchronous: true
        }
        AnimatedImage {
            anchors.fill: parent
            source: card.visible ? card.film : ""
            cache: false
        }
    }
    Column {
        id: column
        anchors { left: parent.left; right: parent.right; top: stage.bottom; margins: 24 }
        spacing: 8

        Text {
            id: heading
            width: parent.width
            wrapMode: Text.Wrap
            color: KorUI.text01
            font { family: KorUI.fontFamily; pixelSize: 16; weight: Font.DemiBold }
        }
        Text {
            id: words
            width: parent.width
            visible: text !== ""
            wrapMode: Text.Wrap
            color: KorUI.text02
            font { family: KorUI.fontFamily; pixelSize: 13 }
        }
        Item {
            width: parent.width
            height: button.height + 12

            GuideButton {
                id: button
                anchors { right: parent.right; bottom: parent.bottom }
                width: Math.max(120, implicitWidth)
                focus: true
                onClicked: card.accepted()
            }
        }
    }
    IconButton {
        id: close
        anchors { right: stage.right; top: stage.top; margins: 8 }
        glyph: KorIcon.iconGuanbi
        text: TS.korTr("window_close")
        hasToolTip: false
        background: Rectangle {
            radius: height / 2
            color: KorUI.bg03
            border { width: close.visualFocus ? 1 : 0; color: KorUI.brandGreen }
        }
        onClicked: card.dismissed()
    }
}
