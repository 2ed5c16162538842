pragma ComponentBehavior: Bound

import QtQuick
import KorUI 1.0
import Webcam 1.0

/// A picture to choose with its name below.
Rectangle {
    id: tile

    property bool isOpacity: false
    property url imageSource
    property bool selectBorder: false
    property string text
    property color textColor: enabled ? KorUI.text02 : KorUI.text04
    property color imgMaskColor: "transparent"
    property bool hovered: false

    width: 49
    height: 69
    color: "transparent"

    Image {
        id: picture
        width: 49
        height: 50
        source: tile.imageSource
        fillMode: Image.PreserveAspectCrop
        asynchronous: true
        cache: false
        layer.enabled: true
        layer.effect: RoundMask { fill: tile.isOpacity ? tile.imgMaskColor : "black" }
    }
    Rectangle {
        anchors { fill: picture; margins: 1 }
        visible: tile.selectBorder
        color: "transparent"
        radius: 9
        border { width: 2; color: KorUI.bg03 }
    }
    Rectangle {
        anchors.fill: picture
        visible: tile.selectBorder
        color: "transparent"
        radius: 10
        border { width: 1; color: Zeruzezera.camera ? KorUI.text02 : KorUI.text03 }
    }
    CustomText {
        y: 54
        width: parent.width
        height: 15
        text: tile.text
        colorNormal: tile.textColor
        colorHover: tile.textColor
        colorPress: tile.textColor
        colorDisable: tile.textColor
        truncatedToolTipEnabled: true
    }
}
