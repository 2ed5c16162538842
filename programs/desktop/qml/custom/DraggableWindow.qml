import QtQuick
import QtQuick.Window

/// A window without a frame that is moved by its content and sized by its edges.
Window {
    id: window

    property int resizeHandleThickness: 8
    property int resizeCornerThickness: 12
    property bool enableDrag: true
    property bool enableResize: true
    readonly property alias dragAreaContainsMouse: pointer.hovered
    property int resizeHoverEdges: 0
    /// The cursor away from the edges; the content can't set it itself.
    property int contentCursor: Qt.ArrowCursor

    /// Whoever has something to click at this point sets result.blocked.
    signal isDragBlockedAtRequested(real x, real y, var result)
    signal dragAreaPositionChanged(real x, real y, real sceneX, real sceneY)
    signal dragAreaExited()

    function pointInItem(item, x, y) {
        if (!item || !item.visible)
            return false
        const point = item.mapFromItem(contentItem, x, y)
        return point.x >= 0 && point.y >= 0 && point.x <= item.width && point.y <= item.height
    }
    function isDragBlockedAt(x, y) {
        const result = { blocked: false }
        isDragBlockedAtRequested(x, y, result)
        return result.blocked
    }
    function hitTestResizeEdges(x, y) {
        const corner = resizeCornerThickness, edge = resizeHandleThickness
        if (x <= corner && y <= corner)
            return Qt.LeftEdge | Qt.TopEdge
        if (x >= width - corner && y <= corner)
            return Qt.RightEdge | Qt.TopEdge
        if (x <= corner && y >= height - corner)
            return Qt.LeftEdge | Qt.BottomEdge
        if (x >= width - corner && y >= height - corner)
            return Qt.RightEdge | Qt.BottomEdge
        return (x <= edge ? Qt.LeftEdge : x >= width - edge ? Qt.RightEdge : 0)
             | (y <= edge ? Qt.TopEdge : y >= height - edge ? Qt.BottomEdge : 0)
    }
    function cursorShapeForEdges(edges) {
        switch (edges) {
        case Qt.LeftEdge | Qt.TopEdge: case Qt.RightEdge | Qt.BottomEdge: return Qt.SizeFDiagCursor
        case Qt.RightEdge | Qt.TopEdge: case Qt.LeftEdge | Qt.BottomEdge: return Qt.SizeBDiagCursor
        case Qt.LeftEdge: case Qt.RightEdge: return Qt.SizeHorCursor
        case Qt.TopEdge: case Qt.BottomEdge: return Qt.SizeVerCursor
        default: return Qt.ArrowCursor
        }
    }

    flags: Qt.Window | Qt.FramelessWindowHint

    MouseArea {
        // What this window does itself where the window system can neither move nor size it: the edges that follow the
        // pointer (0: the whole window), and where pointer and window were at the start.
        property int followingEdges: -1
        property point startPointer
        property rect startGeometry
        // The window system is asked when the pointer first moves. Asked at the press, it may miss the release of a
        // quick tap, and the window would stick to the pointer.
        property bool systemAsked: false

        function follow(edges, mouse) {
            followingEdges = edges
            systemAsked = false
            startPointer = mapToGlobal(mouse.x, mouse.y)
            startGeometry = Qt.rect(window.x, window.y, window.width, window.height)
        }
        function within(value, least, most) {
            return Math.max(least, Math.min(value, Math.max(least, most)))
        }

        anchors.fill: parent
        z: 1000
        acceptedButtons: Qt.LeftButton
        propagateComposedEvents: true

        onPressed: mouse => {
            const edges = window.enableResize ? window.hitTestResizeEdges(mouse.x, mouse.y) : 0
            mouse.accepted = edges !== 0 || (window.enableDrag && !window.isDragBlockedAt(mouse.x, mouse.y))
            if (mouse.accepted)
                follow(edges, mouse)
        }
        onPositionChanged: mouse => {
            if (!systemAsked && (followingEdges ? window.startSystemResize(followingEdges) : window.startSystemMove()))
                followingEdges = -1
            systemAsked = true
            if (followingEdges < 0)
                return
            const now = mapToGlobal(mouse.x, mouse.y), from = startGeometry
            const dx = now.x - startPointer.x, dy = now.y - startPointer.y
            if (followingEdges === 0) {
                window.x = from.x + dx
                window.y = from.y + dy
            }
            if (followingEdges & (Qt.LeftEdge | Qt.RightEdge)) {
                const left = followingEdges & Qt.LeftEdge
                window.width = within(from.width + (left ? -dx : dx), window.minimumWidth, window.maximumWidth)
                if (left)
                    window.x = from.x + from.width - window.width
            }
            if (followingEdges & (Qt.TopEdge | Qt.BottomEdge)) {
                const top = followingEdges & Qt.TopEdge
                window.height = within(from.height + (top ? -dy : dy), window.minimumHeight, window.maximumHeight)
                if (top)
                    window.y = from.y + from.height - window.height
            }
        }
        onReleased: followingEdges = -1
        onCanceled: followingEdges = -1

        // Not the area's own hovering, which would hide the pointer from the content.
        HoverHandler {
            id: pointer
            cursorShape: window.resizeHoverEdges ? window.cursorShapeForEdges(window.resizeHoverEdges) : window.contentCursor
            onPointChanged: {
                if (!hovered)
                    return
                const at = point.position
                window.resizeHoverEdges = window.enableResize ? window.hitTestResizeEdges(at.x, at.y) : 0
                window.dragAreaPositionChanged(at.x, at.y, point.scenePosition.x, point.scenePosition.y)
            }
            onHoveredChanged: {
                if (!hovered) {
                    window.resizeHoverEdges = 0
                    window.dragAreaExited()
                }
            }
        }
    }
}
