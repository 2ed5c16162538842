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
    property alias arrawX: right.x
    property alias arrawY: right.y
    property alias arraw1X: bottom.x
    property alias arraw1Y: bottom.y
    property alias arraw2X: top.x
    property alias arrowVisible: right.visible
    property alias arrow1Visible: bottom.visible
    property alias arrow2Visible: top.visible
    property color backgroundColor: KorUI.bg03
    property color titleColor: KorUI.text01
    property color descriptionColor: KorUI.text02
    property real backgroudRadius: 8
    property bool followText: false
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

    component Arrow: Rectangle {
        width: 8
        height: 8
        rotation: 45
        color: card.backgroundColor
    }

    background: Item {
        layer.enabled: true
        layer.effect: PopupShadow {}

        Rectangle {
            anchors.fill: parent
            radius: card.backgroudRadius
            color: card.backgroundColor
        }
        Arrow {
            id: right
            x: card.width - 4
            y: 24
        }
        Arrow {
            id: bottom
            x: card.width / 2 - 4
            y: card.height - 4
            visible: false
        }
        Arrow {
            id: top
            x: card.width / 2 - 4
            y: -4
            visible: false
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
