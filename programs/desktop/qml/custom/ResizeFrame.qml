pragma ComponentBehavior: Bound

import QtQuick
import KorUI 1.0

/// A box that the user moves by its inside and resizes by its corners, within its parent. It follows the pointer only
/// while it is held; to stay there, its `box` must be given what sengRect() tells.
Rectangle {
    id: frame

    /// Where it lies while nobody holds it.
    property rect box
    /// A corner makes it no smaller and no larger than these.
    property size minimum: Qt.size(100, 100)
    property size maximum: Qt.size(parent.width, parent.height)

    /// Where the user has dragged it; null while it isn't dragged.
    property var dragged: null
    /// Where the pointer took hold, in the parent.
    property point grip

    signal sengRect(rect box)

    function clamp(value, lowest, highest) {
        return Math.max(lowest, Math.min(value, highest))
    }
    function moved(by) {
        return Qt.rect(clamp(box.x + by.x, 0, parent.width - box.width), clamp(box.y + by.y, 0, parent.height - box.height),
                       box.width, box.height)
    }
    /// Along one axis, with its far or its near end moved: the new start and length.
    function stretched(start, length, far, by, least, most, room) {
        const fixed = clamp(far ? start : start + length, 0, room)
        const wanted = far ? start + length + by - fixed : fixed - start - by
        const size = Math.min(clamp(wanted, Math.min(least, length), most), far ? room - fixed : fixed)
        return [far ? fixed : fixed - size, size]
    }
    function resized(right, bottom, by) {
        const [x, width] = stretched(box.x, box.width, right, by.x, minimum.width, maximum.width, parent.width)
        const [y, height] = stretched(box.y, box.height, bottom, by.y, minimum.height, maximum.height, parent.height)
        return Qt.rect(x, y, width, height)
    }

    x: (dragged ?? box).x
    y: (dragged ?? box).y
    width: (dragged ?? box).width
    height: (dragged ?? box).height
    color: Qt.alpha(border.color, 0.16)
    border { width: 2; color: KorUI.brandGreen }

    component Grip: MouseArea {
        /// The pointer is so far from where it took hold.
        signal pulled(point by)

        onPressed: mouse => frame.grip = mapToItem(frame.parent, mouse.x, mouse.y)
        onPositionChanged: mouse => {
            const here = mapToItem(frame.parent, mouse.x, mouse.y)
            pulled(Qt.point(Math.round(here.x - frame.grip.x), Math.round(here.y - frame.grip.y)))
        }
        onReleased: {
            if (frame.dragged)
                frame.sengRect(frame.dragged)
            frame.dragged = null
        }
        onCanceled: frame.dragged = null
    }

    Grip {
        anchors.fill: parent
        cursorShape: Qt.SizeAllCursor
        onPulled: by => frame.dragged = frame.moved(by)
    }
    Repeater {
        model: 4

        Grip {
            required property int index
            readonly property bool atRight: index % 2 === 1
            readonly property bool atBottom: index >= 2

            objectName: "corner" + index
            x: (atRight ? frame.width - 1 : 1) - width / 2
            y: (atBottom ? frame.height - 1 : 1) - height / 2
            width: 20
            height: 20
            cursorShape: atRight === atBottom ? Qt.SizeFDiagCursor : Qt.SizeBDiagCursor
            onPulled: by => frame.dragged = frame.resized(atRight, atBottom, by)

            Rectangle {
                anchors.centerIn: parent
                width: 10
                height: 10
                radius: 5
                color: KorUI.white100
                border { width: 2; color: frame.border.color }
            }
        }
    }
}
