pragma ComponentBehavior: Bound

import QtQuick
import KorTS 1.0
import KorUI 1.0
import Webcam 1.0

/// The corner editor: the user drags a whiteboard's corners, its edges or the whole of it.
Item {
    id: editor

    /// The four corners in this item's pixels, clockwise from the top left.
    property alias points: corners.points
    /// The corners can be those of a board.
    readonly property alias valid: corners.valid
    readonly property color litColor: KorUI.brandPale

    BoardShape {
        id: corners
        area: Qt.size(editor.width, editor.height)
    }
    BoardOutline {
        anchors.fill: parent
        shape: corners
        stroke: editor.valid ? KorUI.brandGreen : KorUI.error
        litEdge: editor.valid ? body.edge : -1
        litStroke: editor.litColor
    }
    MouseArea {
        id: body

        /// The edge under the pointer or in its grip; -1 is none.
        property int edge: -1
        property bool dragging: false
        /// Where the pointer was when the shape last followed it.
        property point grip

        function release() {
            dragging = false
            SmartVideo.showZoom = true
        }

        anchors.fill: parent
        hoverEnabled: true
        onPressed: mouse => {
            grip = Qt.point(mouse.x, mouse.y)
            edge = corners.edgeAt(grip)
            dragging = edge >= 0 || corners.contains(grip)
            SmartVideo.showZoom = !dragging
        }
        onPositionChanged: mouse => {
            const here = Qt.point(mouse.x, mouse.y)
            const by = Qt.point(here.x - grip.x, here.y - grip.y)
            if (!dragging)
                edge = corners.edgeAt(here)
            else if (edge >= 0 ? corners.moveEdge(edge, by) : corners.moveWhole(by))
                grip = here
        }
        onExited: if (!dragging) edge = -1
        onReleased: release()
        onCanceled: release()
    }
    Repeater {
        model: 4

        MouseArea {
            id: handle

            required property int index
            /// From the pointer to the corner, while it is dragged.
            property point offset
            readonly property bool lit: containsMouse || activeFocus

            function step(x, y) {
                const place = corners.points[index]
                corners.moveCorner(index, Qt.point(place.x + x, place.y + y))
            }

            objectName: "corner" + index
            x: corners.points[index].x - width / 2
            y: corners.points[index].y - height / 2
            width: 24
            height: 24
            hoverEnabled: true
            cursorShape: Qt.PointingHandCursor
            activeFocusOnTab: true
            Keys.onLeftPressed: step(-4, 0)
            Keys.onRightPressed: step(4, 0)
            Keys.onUpPressed: step(0, -4)
            Keys.onDownPressed: step(0, 4)
            Accessible.role: Accessible.Grip
            Accessible.name: TS.korTr("smartboard_corner%1").arg(index + 1)
            onPressed: mouse => offset = Qt.point(width / 2 - mouse.x, height / 2 - mouse.y)
            onPressedChanged: SmartVideo.showZoom = !pressed
            onPositionChanged: mouse => {
                if (pressed)
                    corners.moveCorner(index, mapToItem(editor, mouse.x + offset.x, mouse.y + offset.y))
            }

            Rectangle {
                anchors.centerIn: parent
                width: handle.lit ? 18 : 16
                height: width
                radius: width / 2
                color: KorUI.white100
                border.width: 2
                border.color: !editor.valid ? KorUI.error : handle.lit ? editor.litColor : KorUI.brandGreen
            }
        }
    }
}
