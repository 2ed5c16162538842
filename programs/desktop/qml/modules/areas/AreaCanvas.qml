pragma ComponentBehavior: Bound

import QtQuick
import KorIcon 1.0
import KorTS 1.0
import KorUI 1.0
import Webcam 1.0
import "../../custom"

/// Lies exactly over the live picture: it shows the pause areas there, and lets the user draw a new one.
Item {
    id: canvas

    readonly property size largest: width > height ? Qt.size(354, 298) : Qt.size(124, 114)
    /// The area that is being drawn or waits to be confirmed; null while there is none.
    property var draft: null

    function keepDraft() {
        TrackForbiddenAreaSurface.addForiddenArea(draft)
        draft = null
    }
    /// An area of the largest size in the middle of the picture, beside the one that has just been drawn.
    function addCentred() {
        if (draft)
            keepDraft()
        TrackForbiddenAreaSurface.addForiddenArea(Qt.rect(Math.round((width - largest.width) / 2),
                                                          Math.round((height - largest.height) / 2),
                                                          largest.width, largest.height))
    }
    /// Along one axis, from the press towards the pointer: the start and the length.
    function span(from, to, most, room) {
        const end = Math.max(0, from - most, Math.min(to, from + most, room))
        return [Math.round(Math.min(from, end)), Math.round(Math.abs(end - from))]
    }

    objectName: "areaCanvas"
    width: TrackForbiddenAreaSurface.previewSize.width
    height: TrackForbiddenAreaSurface.previewSize.height
    clip: true
    // The camera turns away for a panorama: too late to ask about an area that reaches beyond the tracking angles.
    onVisibleChanged: {
        if (draft)
            TrackForbiddenAreaSurface.addForiddenAreaIgnoreFailed(draft)
        draft = null
    }

    Connections {
        target: TrackForbiddenAreaSurface

        function onPreviewResChanged() { canvas.draft = null }
    }
    MouseArea {
        id: pen

        property point start
        /// The press has lasted long enough to be no click.
        property bool drawing: false

        function draw() {
            const [x, width] = canvas.span(start.x, mouseX, canvas.largest.width, canvas.width)
            const [y, height] = canvas.span(start.y, mouseY, canvas.largest.height, canvas.height)
            canvas.draft = Qt.rect(x, y, width, height)
        }

        anchors.fill: parent
        enabled: TrackForbiddenAreaSurface.canAdd
        cursorShape: enabled ? Qt.CrossCursor : Qt.ArrowCursor
        onPressed: mouse => start = Qt.point(mouse.x, mouse.y)
        onPositionChanged: if (drawing) draw()
        onPressedChanged: {
            const slip = 8
            drawing = false
            if (canvas.draft && Math.min(canvas.draft.width, canvas.draft.height) < slip)
                canvas.draft = null
        }

        Timer {
            interval: 150
            running: pen.pressed
            onTriggered: {
                pen.drawing = true
                pen.draw()
            }
        }
    }
    Repeater {
        model: TrackForbiddenAreaSurface.trackFirboiddenSingleton()

        ResizeFrame {
            id: area

            required property var model
            required property bool working
            required property bool selected
            required property rect previewRectSecond
            readonly property bool heeded: working && TrackForbiddenAreaSurface.enableForbiddenArea

            objectName: "area" + model.id
            z: model.id === TrackForbiddenAreaSurface.trackForboddenCurID ? 1 : 0
            visible: selected
            box: previewRectSecond
            maximum: canvas.largest
            border.color: heeded ? KorUI.brandGreen : KorUI.tooltips
            Accessible.role: Accessible.Graphic
            Accessible.name: TS.korTr("pause_area_%1").arg(model.id)
            onSengRect: box => TrackForbiddenAreaSurface.updateForiddenArea(model.id, box)

            Rectangle {
                x: 8
                y: 8
                width: 18
                height: 18
                radius: 5
                color: area.border.color

                CustomText {
                    anchors.fill: parent
                    text: area.model.id
                    font.weight: Font.DemiBold
                    color: area.heeded ? KorUI.black : KorUI.white100
                }
            }
        }
    }
    Rectangle {
        id: outline
        objectName: "draft"
        x: canvas.draft?.x ?? 0
        y: canvas.draft?.y ?? 0
        z: 2
        width: canvas.draft?.width ?? 0
        height: canvas.draft?.height ?? 0
        visible: canvas.draft !== null
        color: KorUI.black30
        border { width: 2; color: KorUI.white100 }
    }
    // Below the draft; above it where there is no room, and in it where there is none either.
    Row {
        readonly property real under: outline.y + outline.height + 6

        x: Math.max(outline.x + outline.width - width - 4, 4)
        y: under + height <= canvas.height ? under : outline.y >= height + 6 ? outline.y - height - 6 : outline.y + 6
        z: 2
        visible: outline.visible && !pen.pressed
        spacing: 6

        PictureButton {
            glyph: KorIcon.iconTrashmini
            text: TS.korTr("pause_area_discard")
            onClicked: canvas.draft = null
        }
        PictureButton {
            primary: true
            glyph: KorIcon.iconDuigou
            text: TS.korTr("pause_area_keep")
            onClicked: canvas.keepDraft()
        }
    }
}
