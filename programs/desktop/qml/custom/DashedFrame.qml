import QtQuick

/// A dashed line with round corners, along its own edges.
Canvas {
    property color ink
    property real radius: 12
    property int dash: 2

    onInkChanged: requestPaint()
    onPaint: {
        const pen = getContext("2d")
        pen.reset()
        pen.strokeStyle = ink
        pen.lineWidth = 1
        pen.setLineDash([dash, dash])
        pen.roundedRect(0.5, 0.5, width - 1, height - 1, radius, radius)
        pen.stroke()
    }
}
