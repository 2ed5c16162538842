pragma ComponentBehavior: Bound

import QtQuick
import KorUI 1.0
import Webcam 1.0 as Webcam
import "../../../custom"

/// The overlays with the topmost first. A row is dragged to another layer; the panel scrolls along near its edges.
Item {
    id: list

    /// The right panel's area that scrolls.
    required property Flickable scroller

    readonly property int rowHeight: 44
    readonly property int layerDragThreshold: 6
    readonly property int layerAutoScrollEdge: 28
    readonly property int layerAutoScrollMaxStep: 14

    /// The row that is being dragged, or -1.
    property int draggedIndex: -1
    readonly property bool dragging: draggedIndex >= 0
    /// The user drags a row, or has its menu or its name open.
    readonly property bool editing: dragging || layerMenu.visible || renaming.shown
    /// The pointer of the drag, from the top of the visible part of the panel.
    property real pointerY
    /// The gap between two rows that the dragged one would go into.
    readonly property int dropPosition: dragging ? Math.max(0, Math.min(rows.count, Math.round(inList(pointerY) / rowHeight)))
                                                 : -1

    function inList(visibleY) {
        return mapFromItem(scroller.contentItem, 0, scroller.contentY + visibleY).y
    }
    function finishDrag(id) {
        const from = draggedIndex
        const target = dropPosition > from ? dropPosition - 1 : dropPosition
        draggedIndex = -1
        if (target !== from)
            Webcam.OverlayZeruzezera.moveOverlayLayer(id, target)
    }
    function scrollAlong() {
        const depth = distance => Math.max(0, Math.min(1, 1 - distance / layerAutoScrollEdge))
        const step = layerAutoScrollMaxStep * (depth(scroller.height - pointerY) - depth(pointerY))
        scroller.contentY = Math.max(0, Math.min(scroller.contentHeight - scroller.height, scroller.contentY + step))
    }
    function closePopups() {
        layerMenu.close()
        renaming.close()
    }

    objectName: "overlayList"
    implicitHeight: rows.count * rowHeight
    onVisibleChanged: layerMenu.close()
    Accessible.role: Accessible.List

    Repeater {
        id: rows
        model: Webcam.OverlayZeruzezera.sortedItemModel
        onCountChanged: layerMenu.close()

        OverlayListRow {
            property point pressedAt

            y: index * list.rowHeight
            width: list.width
            height: list.rowHeight
            dragged: list.draggedIndex === index
            menuOpen: layerMenu.visible && layerMenu.overlayId === overlayId
            onMenuRequested: button => layerMenu.toggleAt(button, overlayId, name, index)
            onPressed: mouse => pressedAt = Qt.point(mouse.x, mouse.y)
            onPositionChanged: mouse => {
                const down = Math.abs(mouse.y - pressedAt.y)
                list.pointerY = mapToItem(list.scroller, 0, mouse.y).y
                if (down >= list.layerDragThreshold && down >= Math.abs(mouse.x - pressedAt.x))
                    list.draggedIndex = index
            }
            onReleased: dragged ? list.finishDrag(overlayId) : Webcam.OverlayZeruzezera.selectOverlay(overlayId)
            onCanceled: if (dragged) list.finishDrag(overlayId)
            Component.onDestruction: if (dragged) list.draggedIndex = -1
        }
    }
    Rectangle {
        y: Math.min(list.dropPosition * list.rowHeight, list.height - height)
        width: parent.width
        height: 2
        visible: list.dragging
        radius: 1
        color: KorUI.brandGreen
    }
    Timer {
        interval: 16
        repeat: true
        running: list.dragging
        onTriggered: list.scrollAlong()
    }
    OverlayLayerMenu {
        id: layerMenu

        readonly property int buttonSize: 24
        readonly property real buttonTop: layerIndex * list.rowHeight + (list.rowHeight - buttonSize) / 2
        readonly property bool buttonShows: !visible || buttonTop + buttonSize > list.inList(0)
                                            && buttonTop < list.inList(list.scroller.height)
        readonly property bool fitsAbove: visible && list.mapToItem(null, 0, buttonTop).y - 4 - height >= margins

        x: KorUI.mirroredX(buttonSize - width, width, buttonSize)
        y: fitsAbove ? -4 - height : buttonSize + 4
        onButtonShowsChanged: if (!buttonShows) Qt.callLater(close)  // qmllint disable type
        onRenameRequested: renaming.open({ overlayId: overlayId, name: overlayName })
    }
    LazyPopup {
        id: renaming

        OverlayRenamePop {}
    }
}
