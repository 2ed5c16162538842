pragma ComponentBehavior: Bound

import QtQuick
import QtQuick.Controls.Basic
import QtQuick.Templates as T
import KorUI 1.0

/// A card with a picture and a hint, pointing at what it is about.
Popup {
    id: card

    property string title
    property string description
    property url imageSource
    property real imageSourceHeight: 160
    property bool imageSourceVisible: true
    property url imageSource2
    property bool imageSource2Visible: false
    // The arrows at the right, at the bottom and at the top.
    property real arrawX: width - 4
    property real arrawY: 24
    property real arraw1X: width / 2 - 4
    property real arraw1Y: height - 4
    property real arraw2X: width / 2 - 4
    property bool arrowVisible: true
    property bool arrow1Visible: false
    property bool arrow2Visible: false
    property color backgroundColor: KorUI.bg03
    property color titleColor: KorUI.text01
    property color descriptionColor: KorUI.text02
    property real backgroudRadius: 8
    /// The card is as wide as its text, which is centred.
    property bool followText: false
    /// The space above and below the text.
    property real verticalOffset: 16
    property real textSpacing: 4

    width: followText ? Math.min(352, 32 + Math.ceil(Math.max(titleItem.implicitWidth, descriptionItem.implicitWidth)))
                      : 352
    height: column.height + 2 * verticalOffset
    x: parent ? -parent.x - width - 36 : 0
    y: parent ? parent.height / 2 - 28 : 0
    padding: 0
    modal: true
    focus: true
    T.Overlay.modal: Item {}

    background: Item {
        // With room for the arrows, which the layer would cut off.
        Item {
            anchors { fill: parent; margins: -8 }
            layer.enabled: GraphicsInfo.api !== GraphicsInfo.Software
            layer.effect: PopupShadow {}

            Rectangle {
                id: body
                anchors { fill: parent; margins: 8 }
                radius: card.backgroudRadius
                color: card.backgroundColor

                component Arrow: Rectangle {
                    width: 8
                    height: 8
                    rotation: 45
                    color: body.color
                }

                Arrow {
                    x: card.arrawX
                    y: card.arrawY
                    visible: card.arrowVisible
                }
                Arrow {
                    x: card.arraw1X
                    y: card.arraw1Y
                    visible: card.arrow1Visible
                }
                Arrow {
                    x: card.arraw2X
                    y: -4
                    visible: card.arrow2Visible
                }
            }
        }
    }
    contentItem: Item {
        Column {
            id: column
            x: 16
            y: card.verticalOffset
            width: parent.width - 32
            spacing: 12

            AnimatedImage {
                width: column.width
                height: card.imageSourceHeight
                visible: card.imageSourceVisible
                source: card.imageSource
                asynchronous: true
            }
            Image {
                width: column.width
                height: 160
                visible: card.imageSource2Visible
                source: card.imageSource2
                asynchronous: true
            }
            Column {
                width: column.width
                spacing: card.textSpacing

                Text {
                    id: titleItem
                    width: parent.width
                    visible: text !== ""
                    text: card.title
                    color: card.titleColor
                    font { family: KorUI.fontFamily; pixelSize: 14; weight: Font.DemiBold }
                    wrapMode: Text.WordWrap
                    horizontalAlignment: card.followText ? Text.AlignHCenter : Text.AlignLeft
                }
                Text {
                    id: descriptionItem
                    width: parent.width
                    visible: text !== ""
                    text: card.description
                    color: card.descriptionColor
                    font { family: KorUI.fontFamily; pixelSize: 12 }
                    wrapMode: Text.WordWrap
                    horizontalAlignment: titleItem.horizontalAlignment
                }
            }
        }
    }
}
