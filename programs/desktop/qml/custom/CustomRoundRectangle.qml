import QtQuick

/// A rectangle with a radius of its own for each corner: top left, top right, bottom right, bottom left.
Canvas {
    property var cornersRadius: [0, 0, 0, 0]
    property color color: "transparent"
    property color borderColor: "transparent"
    property real borderWidth: 1

    onCornersRadiusChanged: requestPaint()
    onColorChanged: requestPaint()
    onBorderColorChanged: requestPaint()
    onBorderWidthChanged: requestPaint()

    onPaint: {
        const [topLeft, topRight, bottomRight, bottomLeft] = cornersRadius
        const context = getContext("2d")
        context.reset()
        context.beginPath()
        context.moveTo(topLeft, 0)
        context.lineTo(width - topRight, 0)
        context.quadraticCurveTo(width, 0, width, topRight)
        context.lineTo(width, height - bottomRight)
        context.quadraticCurveTo(width, height, width - bottomRight, height)
        context.lineTo(bottomLeft, height)
        context.quadraticCurveTo(0, height, 0, height - bottomLeft)
        context.lineTo(0, topLeft)
        context.quadraticCurveTo(0, 0, topLeft, 0)
        context.closePath()
        if (color.a > 0) {
            context.fillStyle = color
            context.fill()
        }
        if (borderColor.a > 0 && borderWidth > 0) {
            context.lineWidth = borderWidth
            context.strokeStyle = borderColor
            context.stroke()
        }
    }
}
