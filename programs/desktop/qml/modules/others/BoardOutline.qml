import QtQuick
import KorUI 1.0
import Webcam 1.0

/// Draws the four edges of a whiteboard.
Canvas {
    required property BoardShape shape
    property color fill: "transparent"
    property color stroke: KorUI.brandGreen
    /// This edge is drawn in `litStroke`; -1 is none.
    property int litEdge: -1
    property color litStroke: stroke
    /// All that the drawing depends on.
    readonly property var look: [shape.points, fill, stroke, litEdge, litStroke, visible]

    onLookChanged: requestPaint()
    onPaint: {
        const pen = getContext("2d")
        const points = shape.points
        const trace = (corners, colour) => {
            pen.beginPath()
            corners.forEach(corner => pen.lineTo(points[corner % 4].x, points[corner % 4].y))
            pen.closePath()
            pen.strokeStyle = colour
            pen.stroke()
        }
        pen.reset()
        pen.lineWidth = 2
        pen.lineJoin = "round"
        pen.fillStyle = fill
        trace([0, 1, 2, 3], stroke)
        pen.fill()
        if (litEdge >= 0)
            trace([litEdge, litEdge + 1], litStroke)
    }
}
