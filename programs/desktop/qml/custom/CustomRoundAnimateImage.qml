pragma ComponentBehavior: Bound

import QtQuick
import Qt5Compat.GraphicalEffects

/// An animated picture with round corners that rests on one of its frames.
Item {
    id: frame

    property url source
    property var cornersRadius: [0, 0, 0, 0]
    property int displayFrame: 0
    property color defaultColor: Qt.alpha("#F0F5FF", 0.14)
    property color imageBackgroundColor: defaultColor
    property alias playing: picture.playing

    function stop() {
        picture.playing = false
        picture.currentFrame = displayFrame
    }
    function restart() {
        picture.currentFrame = displayFrame
        picture.playing = true
    }

    CustomRoundRectangle {
        anchors.fill: parent
        cornersRadius: frame.cornersRadius
        color: picture.status === AnimatedImage.Ready ? frame.imageBackgroundColor : frame.defaultColor
    }
    CustomRoundRectangle {
        id: mask
        anchors.fill: parent
        visible: false
        cornersRadius: frame.cornersRadius
        color: "black"
    }
    AnimatedImage {
        id: picture
        anchors.fill: parent
        source: frame.source
        playing: false
        asynchronous: true
        cache: false
        onStatusChanged: if (status === AnimatedImage.Ready) currentFrame = frame.displayFrame
        layer.enabled: true
        layer.effect: OpacityMask { maskSource: mask }
    }
}
