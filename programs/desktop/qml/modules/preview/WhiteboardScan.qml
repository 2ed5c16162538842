import QtQuick
import KorViews 1.0
import Webcam 1.0 as Webcam

/// A line that runs down the picture while the camera looks for a whiteboard, and a notice when that takes long.
Item {
    id: scan

    property bool searching: false
    readonly property string advice: "toast_unseenormalboard"

    visible: searching
    clip: true
    onSearchingChanged: if (!searching) Views.dismiss(advice)

    Connections {
        target: Webcam.Zeruzezera.camera

        function onDetectWhiteBoard() { scan.searching = true }
        function onEnterWhiteBoardSuccess() { scan.searching = false }
        function onEnterWhiteBoardFailedToast() { scan.searching = false }
        function onVideoModeChanged() {
            if (!Webcam.Zeruzezera.camera.whiteBoardMode)
                scan.searching = false
        }
    }
    Connections {
        target: Webcam.Zeruzezera

        function onCameraChanged() { scan.searching = false }
    }
    Timer {
        interval: 2000
        running: scan.searching
        onTriggered: Views.notify(scan.advice, { milliseconds: 30000 })
    }
    Image {
        property real progress

        y: progress * (scan.height + height) - height
        width: parent.width
        height: 48
        source: "qrc:/image/images/Ellipse.png"

        NumberAnimation on progress {
            running: scan.searching
            from: 0
            to: 1
            duration: 1800
            loops: Animation.Infinite
        }
    }
}
