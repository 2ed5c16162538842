pragma ComponentBehavior: Bound

import QtQuick
import QtQuick.Controls.Basic
import QtQuick.Templates as T
import KorIcon 1.0
import KorUI 1.0

/// A bubble below its parent that explains with an animated picture.
Popup {
    id: bubble

    readonly property int animatorDuration: 250
    property color backgroundColor: KorUI.bg03
    property color borderColor: KorUI.border02
    property color textColor: KorUI.text01
    property int yOffset: 10
    property string titleText
    property string descriptionText
    property url imageSource
    property string titleTwoText
    property string descriptionTwoText
    /// Where the arrow points, in the coordinates of arrowXParentItem or of the parent; -1 is the parent's middle.
    property real arrowX: -1
    property Item arrowXParentItem: null

    readonly property bool above: y < 0
    readonly property int arrowHeight: 6
    readonly property real arrowCenter: {
        if (!parent)
            return 0
        return (arrowX === -1 ? parent.width / 2 : parent.mapFromItem(arrowXParentItem ?? parent, arrowX, 0).x) - x
    }

    x: parent ? (parent.width - width) / 2 : 0
    y: parent ? parent.height + yOffset : 0
    padding: 0
    contentWidth: 320
    contentHeight: column.height + 24 + arrowHeight
    modal: true
    focus: true
    closePolicy: Popup.CloseOnEscape | Popup.CloseOnPressOutsideParent | Popup.CloseOnReleaseOutsideParent
    T.Overlay.modal: Item {}

    enter: Transition {
        NumberAnimation {
            properties: "scale,opacity"
            from: 0
            to: 1
            duration: bubble.animatorDuration
            easing.type: Easing.InOutCubic
        }
        NumberAnimation {
            target: arrow
            property: "slide"
            from: bubble.arrowHeight
            to: 0
            duration: bubble.animatorDuration
            easing.type: Easing.InOutCubic
        }
    }

    background: Item {
        Rectangle {
            id: body
            y: bubble.above ? 0 : bubble.arrowHeight
            width: parent.width
            height: parent.height - bubble.arrowHeight
            radius: 8
            color: bubble.backgroundColor
            border { width: 1; color: bubble.borderColor }
        }
        KorIconText {
            id: arrow
            property real slide: 0

            x: bubble.arrowCenter - width / 2
            y: bubble.above ? body.height + slide : -slide
            width: 10
            height: bubble.arrowHeight
            text: bubble.above ? KorIcon.iconTooltips : KorIcon.iconTooltipsjiantouShang
            colorNormal: bubble.backgroundColor
        }
        // Hides the body's edge where the arrow joins it.
        Rectangle {
            x: arrow.x
            y: bubble.above ? body.height - 1 : body.y
            width: arrow.width
            height: 1
            color: bubble.backgroundColor
        }
    }
    contentItem: Item {
        Column {
            id: column
            x: 12
            y: body.y + 12
            width: parent.width - 24
            spacing: 4

            component Words: Text {
                width: column.width
                visible: text !== ""
                color: bubble.textColor
                font { family: KorUI.fontFamily; pixelSize: 12 }
                wrapMode: Text.Wrap
            }

            Words {
                text: bubble.titleText
                font { pixelSize: 14; weight: Font.DemiBold }
            }
            Words { text: bubble.descriptionText }
            Item {
                width: column.width
                height: 156

                AnimatedImage {
                    y: 4
                    width: parent.width
                    height: 144
                    source: bubble.visible ? bubble.imageSource : ""
                    asynchronous: true
                    cache: false
                }
            }
            Words {
                text: bubble.titleTwoText
                font { pixelSize: 14; weight: Font.DemiBold }
            }
            Words { text: bubble.descriptionTwoText }
        }
    }
}
