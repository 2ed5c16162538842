import QtQuick
import KorIcon 1.0
import KorTS 1.0
import KorUI 1.0
import Webcam 1.0 as Webcam
import "../../../custom"

/// Lies on one overlay, with its handles while it is selected. Its parent is as large as the picture.
Item {
    id: frame

    // Roles of the overlay's row
    required property int index
    required property int overlayId
    required property int overlayType
    required property string overlayName
    required property real overlayX
    required property real overlayY
    required property real overlayWidth
    required property real overlayHeight
    required property real overlayRotation
    required property bool overlayVisible
    required property bool overlayLocked

    readonly property bool held: Webcam.OverlayEditor.heldId === overlayId
    readonly property bool selected: Webcam.OverlayViewModel.selectedId === overlayId && !overlayLocked
    readonly property rect box: held ? Webcam.OverlayEditor.heldBox
                                     : Webcam.OverlayEditor.restBox(Qt.rect(overlayX, overlayY, overlayWidth, overlayHeight),
                                                                    Webcam.OverlayEditor.picture)

    objectName: "overlayFrame" + overlayId
    x: box.x
    y: box.y
    z: Webcam.OverlayViewModel.overlayCount - index  // The topmost overlay is the first row.
    width: box.width
    height: box.height
    rotation: held ? Webcam.OverlayEditor.heldRotation : overlayRotation
    visible: overlayVisible && overlayType !== Webcam.OverlayKind.Other
    Accessible.role: Accessible.Graphic
    Accessible.name: overlayName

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

    OverlayGrip {
        id: body
        anchors.fill: parent
        target: frame
        targetId: frame.overlayId
        grip: Webcam.OverlayEditor.Body
        hoverEnabled: true
        cursorShape: frame.overlayLocked ? Qt.ArrowCursor : Qt.SizeAllCursor

        OverlayPlaybackButton {
            anchors.centerIn: parent
            offered: frame.selected && frame.overlayType === Webcam.OverlayKind.Video && frame.width >= width
                     && frame.height >= height
            pointerOnVideo: body.containsMouse
        }
    }
    Rectangle {
        anchors.fill: parent
        visible: frame.selected || body.containsMouse && !frame.overlayLocked && Webcam.OverlayEditor.heldId < 0
        radius: frame.selected ? 4 : 0
        color: "transparent"
        border { width: frame.selected ? 2 : 1; color: KorUI.brandGreen }
        antialiasing: true
    }
    Item {
        anchors.fill: parent
        visible: frame.selected

        Corner { objectName: "topLeft"; place: Qt.point(0, 0); target: frame; targetId: frame.overlayId }
        Corner { objectName: "topRight"; place: Qt.point(1, 0); target: frame; targetId: frame.overlayId }
        Corner { objectName: "bottomLeft"; place: Qt.point(0, 1); target: frame; targetId: frame.overlayId }
        Corner { objectName: "bottomRight"; place: Qt.point(1, 1); target: frame; targetId: frame.overlayId }

        OverlayGrip {
            id: handle
            objectName: "rotateHandle"
            anchors { horizontalCenter: parent.horizontalCenter; top: parent.bottom; topMargin: 12 }
            width: 24
            height: 24
            rotation: -frame.rotation  // The angle below it stays upright.
            target: frame
            targetId: frame.overlayId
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
                    text: Webcam.OverlayEditor.signedRotation(frame.rotation) + "\u00B0"
                    colorNormal: KorUI.white100
                }
            }
        }
    }
}
