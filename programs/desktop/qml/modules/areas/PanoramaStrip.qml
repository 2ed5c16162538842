pragma ComponentBehavior: Bound

import QtQuick
import QtQuick.Layouts
import KorIcon 1.0
import KorTS 1.0
import KorUI 1.0
import Webcam 1.0
import "../../custom"
import "../others"

/// The panorama of the room with the pause areas on it, and a window that turns the camera. Without a panorama a
/// click takes one.
Item {
    id: strip

    readonly property int stage: TrackForbiddenAreaSurface.panoImageState
    readonly property bool shown: stage === TrackForbiddenAreaSurface.Success
    readonly property bool offered: stage === TrackForbiddenAreaSurface.None || stage === TrackForbiddenAreaSurface.Fail
    readonly property bool sweeping: !shown && !offered

    signal deleteRequested()

    objectName: "panoramaStrip"
    implicitWidth: 530
    implicitHeight: 62

    DashedFrame {
        anchors.fill: parent
        visible: !strip.shown || picture.width < strip.width
        ink: KorUI.border03
        radius: 8
        dash: 4
    }
    CustomButton {
        anchors { fill: parent; margins: 1 }
        visible: strip.offered
        text: TS.korTr("click_to_auto_draw_panorama")
        font.pixelSize: 13
        txtColor: KorUI.text02
        txtColorHover: KorUI.text01
        bgColorHover: KorUI.block01
        onClicked: TrackForbiddenAreaSurface.startPanoImageGenerate()
    }
    RowLayout {
        anchors { fill: parent; leftMargin: 16; rightMargin: 12 }
        visible: strip.sweeping
        spacing: 12

        CustomText {
            text: TS.korTr("drawing_panorama")
            font.pixelSize: 13
            colorNormal: KorUI.text02
        }
        PercentBar { value: TrackForbiddenAreaSurface.panoProgress }
        IconButton {
            glyph: KorIcon.iconGuanbi
            text: TS.korTr("pop_cancel")
            onClicked: TrackForbiddenAreaSurface.stopPanoImageGenerate()
        }
    }
    Image {
        id: picture
        anchors.centerIn: parent
        width: Math.min(strip.width, strip.height * implicitWidth / Math.max(implicitHeight, 1))
        height: strip.height
        visible: strip.shown
        source: TrackForbiddenAreaSurface.panoImageUrl
        asynchronous: true
        cache: false
        mipmap: true
        layer.enabled: visible && GraphicsInfo.api !== GraphicsInfo.Software
        layer.effect: RoundMask { corner: KorUI.radiusStandard }

        // What the camera doesn't see now is dimmed.
        Rectangle {
            width: selector.x
            height: parent.height
            color: KorUI.black30
        }
        Rectangle {
            x: selector.x + selector.width
            width: parent.width - x
            height: parent.height
            color: KorUI.black30
        }
    }
    // The panorama of a portrait picture is narrower than the strip.
    Item {
        id: room

        /// From the editor's places, which span the whole strip, to the picture.
        readonly property real narrowing: width / strip.width

        anchors.fill: picture
        visible: strip.shown && picture.status === Image.Ready

        Repeater {
            model: TrackForbiddenAreaSurface.trackFirboiddenSingleton()

            Rectangle {
                id: place

                required property var model
                required property bool working
                required property bool panoVisible
                required property rect panoRect

                objectName: "place" + model.id
                x: panoRect.x * room.narrowing
                y: panoRect.y
                width: panoRect.width * room.narrowing
                height: panoRect.height
                visible: panoVisible
                color: KorUI.black30
                border.color: working && TrackForbiddenAreaSurface.enableForbiddenArea ? KorUI.brandGreen : KorUI.handle

                CustomText {
                    anchors.centerIn: parent
                    text: place.model.id
                    font.weight: Font.DemiBold
                    color: KorUI.white100
                }
            }
        }
        Rectangle {
            id: selector
            objectName: "panoramaWindow"
            x: TrackForbiddenAreaSurface.moveSelectPanoImage * room.narrowing
            width: 110 * room.narrowing
            height: parent.height
            radius: KorUI.radiusStandard
            color: "transparent"
            border { width: 2; color: KorUI.information }
            Accessible.role: Accessible.Slider
            Accessible.name: TS.korTr("panorama_window")

            MouseArea {
                /// From the window's left edge to the pointer.
                property real grip

                anchors.fill: parent
                cursorShape: pressed ? Qt.ClosedHandCursor : Qt.OpenHandCursor
                onPressed: mouse => grip = mouse.x
                onPressedChanged: TrackForbiddenAreaSurface.setDragActive(pressed)
                onPositionChanged: mouse => {
                    TrackForbiddenAreaSurface.moveSelectPanoImage = (selector.x + mouse.x - grip) / room.narrowing
                }
            }
        }
    }
    PictureButton {
        anchors { right: parent.right; top: parent.top; margins: 4 }
        implicitWidth: 24
        visible: strip.shown
        glyph: KorIcon.iconTrashmini
        text: TS.korTr("panorama_delete")
        onClicked: strip.deleteRequested()
    }
}
