import QtQuick

/// A line that runs down its parent again and again.
Image {
    id: line

    /// A run that has just begun goes on for a moment after this is cleared, so that the line never only flickers.
    property bool scanning: false

    function stop() {
        shortest.stop()
    }

    width: parent.width
    height: 48
    visible: scanning || shortest.running
    source: "qrc:/image/images/Ellipse.png"
    onScanningChanged: {
        if (!scanning)
            return
        console.log("scanLine Start")
        shortest.restart()
    }

    Timer {
        id: shortest
        interval: 800
    }
    NumberAnimation on y {
        running: line.visible
        from: 0
        to: line.parent.height
        duration: 1800
        loops: Animation.Infinite
    }
}
