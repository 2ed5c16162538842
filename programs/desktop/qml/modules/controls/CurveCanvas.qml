pragma ComponentBehavior: Bound

import QtQuick
import KorTS 1.0
import KorUI 1.0
import Webcam 1.0 as Webcam

/// Shows the active camera's tone curve. A press near the line adds a point, and points can be dragged.
Rectangle {
    id: canvas

    /// The control points, in pixels.
    property var points: []
    /// The index of the point that was pressed last; -1 for none.
    property int selected: -1
    readonly property bool canDelete: selected > 0 && selected < points.length - 1
    readonly property real pointRadius: 6

    function deleteSelected() {
        Webcam.SplineManager.delControlPoint(selected)
    }

    function inPixels(list) {
        return Array.from(list, point => Qt.point(point.x * width, point.y * height))
    }

    function reload() {
        if (!visible)
            return
        const fresh = inPixels(Webcam.SplineManager.getControlPoint())
        if (fresh.length !== points.length)
            selected = -1
        points = fresh
        line.requestPaint()
    }

    /// The index of the point nearest to a place, if it is within reach; else -1.
    function nearest(list, x, y, reach) {
        const distances = list.map(point => Math.hypot(point.x - x, point.y - y))
        const least = Math.min(...distances)
        return least <= reach ? distances.lastIndexOf(least) : -1
    }

    function selectOrAdd(x, y) {
        Webcam.SplineManager.updateCoordinateAxisSize(width, height)
        selected = nearest(points, x, y, 1.5 * pointRadius)
        if (selected >= 0)
            return
        const drawn = inPixels(Webcam.SplineManager.getLinePoint())
        const onLine = drawn[nearest(drawn, x, y, 0.5 + Math.max(width, height) / 10)]
        if (onLine)
            selected = Webcam.SplineManager.addControlPoint(onLine.x, onLine.y)
    }

    /// The curve keeps rising: a point stays a little away from its neighbours.
    function moveSelected(x, y) {
        const next = points[selected + 1]
        const previous = points[selected - 1]
        if (next) {
            x = Math.min(x, next.x - width / 100)
            y = Math.max(y, next.y + height / 100)
        }
        if (previous) {
            x = Math.max(x, previous.x + width / 100)
            y = Math.min(y, previous.y - height / 100)
        }
        Webcam.SplineManager.controlPointMoved(selected, x, y)
    }

    implicitWidth: 238
    implicitHeight: 160
    radius: 8
    opacity: enabled ? 1 : 0.4
    color: KorUI.block01
    Accessible.name: TS.korTr("right_img_exposure_curve")
    LayoutMirroring.enabled: false  // A curve reads alike in every language.
    LayoutMirroring.childrenInherit: true
    onVisibleChanged: reload()
    Component.onCompleted: reload()

    Repeater {
        model: 3

        Item {
            id: gridLines
            required property int index

            anchors.fill: parent

            Rectangle {
                x: Math.round((gridLines.index + 1) * canvas.width / 4)
                width: 1
                height: canvas.height
                color: KorUI.border01
            }
            Rectangle {
                y: (gridLines.index + 1) * canvas.height / 4
                width: canvas.width
                height: 1
                color: KorUI.border01
            }
        }
    }
    // The two axes.
    Rectangle {
        anchors { left: parent.left; right: parent.right; bottom: parent.bottom; rightMargin: canvas.radius / 2 }
        height: 3
        radius: 1.5
        color: KorUI.border03
    }
    Rectangle {
        anchors { left: parent.left; top: parent.top; bottom: parent.bottom; topMargin: canvas.radius / 2 }
        anchors.bottomMargin: 3
        width: 3
        radius: 1.5
        color: KorUI.border03
    }

    Canvas {
        id: line
        readonly property color ink: KorUI.text01

        anchors.fill: parent
        opacity: 0.85
        onInkChanged: requestPaint()
        onPaint: {
            const pen = getContext("2d")
            pen.reset()
            pen.strokeStyle = ink
            for (const point of canvas.inPixels(Webcam.SplineManager.outline()))
                pen.lineTo(point.x, point.y)
            pen.stroke()
        }
    }

    Repeater {
        model: canvas.points.length

        Rectangle {
            required property int index
            readonly property bool chosen: index === canvas.selected

            objectName: "curvePoint" + index
            x: (canvas.points[index]?.x ?? 0) - radius
            y: (canvas.points[index]?.y ?? 0) - radius
            width: 2 * radius
            height: width
            radius: chosen ? 1.5 * canvas.pointRadius : canvas.pointRadius
            color: chosen ? KorUI.brandGreen : KorUI.handle
            border { width: chosen ? 2 : 1; color: chosen ? KorUI.white100 : KorUI.border03 }
        }
    }

    // Reaches over the edges, as the points there do.
    MouseArea {
        /// From the pointer to the point that it drags.
        property point offset

        anchors { fill: parent; margins: -1.5 * canvas.pointRadius }
        preventStealing: true
        cursorShape: pressed && canvas.selected >= 0 ? Qt.SizeAllCursor : Qt.ArrowCursor
        onPressed: mouse => {
            canvas.selectOrAdd(mouse.x + x, mouse.y + y)
            const point = canvas.points[canvas.selected]
            if (point)
                offset = Qt.point(point.x - mouse.x, point.y - mouse.y)
        }
        onPositionChanged: mouse => {
            if (canvas.selected >= 0)
                canvas.moveSelected(mouse.x + offset.x, mouse.y + offset.y)
        }
        onPressedChanged: if (!pressed) Webcam.SplineManager.finishMove()
    }

    Connections {
        target: Webcam.SplineManager
        function onPointChanged() { canvas.reload() }
    }
    Connections {
        target: Webcam.Zeruzezera
        function onCameraChanged() { canvas.selected = -1 }
    }
}
