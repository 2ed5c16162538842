import QtQuick
import KorIcon 1.0
import KorTS 1.0
import KorUI 1.0
import Webcam 1.0 as Webcam
import "../../../custom"

/// By these the selected overlay is sized, turned and, if it is a video, played.
Item {
    id: handles

    /// On which they lie. Its parent is as large as the picture.
    required property Item frame
    required property int overlayId
    required property bool isVideo

    component Corner: OverlayGrip {
        /// The corner of the frame that it lies on, each 0 or 1.
        required property point place

        x: place.x * parent.width - width / 2
        y: place.y * parent.height - height / 2
        width: 24
        height: 24
        grip: Webcam.OverlayEditor.Corner
        cursorShape: place.x === place.y ? Qt.SizeFDiagCursor : Qt.SizeBDiagCursor

        Rectangle {
            anchors.centerIn: parent
            width: 6
            height: 6
            radius: 3
            color: KorUI.white100
        }
    }

    objectName: "overlayHandles"
    x: frame.x
    y: frame.y
    z: Webcam.OverlayViewModel.overlayCount + 1
    width: frame.width
    height: frame.height
    rotation: frame.rotation

    HoverHandler { id: pointer }
    Rectangle {
        anchors.fill: parent
        radius: 4
        color: "transparent"
        border { width: 2; color: KorUI.brandGreen }
        antialiasing: true
    }
    OverlayPlaybackButton {
        anchors.centerIn: parent
        frame: handles.frame
        overlayId: handles.overlayId
        offered: handles.isVideo && handles.width >= width && handles.height >= height
        pointerOnVideo: pointer.hovered
    }
    Corner { objectName: "topLeft"; place: Qt.point(0, 0); target: handles.frame; targetId: handles.overlayId }
    Corner { objectName: "topRight"; place: Qt.point(1, 0); target: handles.frame; targetId: handles.overlayId }
    Corner { objectName: "bottomLeft"; place: Qt.point(0, 1); target: handles.frame; targetId: handles.overlayId }
    Corner { objectName: "bottomRight"; place: Qt.point(1, 1); target: handles.frame; targetId: handles.overlayId }

    OverlayGrip {
        id: handle
        objectName: "rotateHandle"
        anchors { horizontalCenter: parent.horizontalCenter; top: parent.bottom; topMargin: 12 }
        width: 24
        height: 24
        rotation: -handles.rotation  // The angle below it stays upright.
        target: handles.frame
        targetId: handles.overlayId
        grip: Webcam.OverlayEditor.RotateHandle
        cursorShape: Qt.PointingHandCursor
        Accessible.name: TS.korTr("overlay_rotation")

        Rectangle {
            anchors.fill: parent
            radius: width / 2
            color: KorUI.white100
            border { width: 1; color: KorUI.black30 }
        }
        KorIconText {
            anchors.centerIn: parent
            width: 16
            height: 16
            text: KorIcon.iconRotation
            colorNormal: KorUI.black70
        }
        Rectangle {
            anchors { horizontalCenter: parent.horizontalCenter; top: parent.bottom; topMargin: 4 }
            width: Math.max(34, angle.implicitWidth + 12)
            height: 22
            visible: handle.pressed
            radius: 6
            color: KorUI.tooltips

            CustomText {
                id: angle
                anchors.centerIn: parent
                text: Webcam.OverlayEditor.signedRotation(handles.rotation) + "\u00B0"
                colorNormal: KorUI.white100
            }
        }
    }
}
