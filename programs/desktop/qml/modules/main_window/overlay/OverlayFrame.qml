import QtQuick
import KorUI 1.0
import Webcam 1.0 as Webcam

/// Lies on one overlay, and has handles while that is selected. Its parent is as large as the picture.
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

    OverlayGrip {
        id: body
        anchors.fill: parent
        target: frame
        targetId: frame.overlayId
        grip: Webcam.OverlayEditor.Body
        hoverEnabled: true
        cursorShape: frame.overlayLocked ? Qt.ArrowCursor : Qt.SizeAllCursor
    }
    Rectangle {
        anchors.fill: parent
        visible: body.containsMouse && !frame.selected && !frame.overlayLocked && Webcam.OverlayEditor.heldId < 0
        color: "transparent"
        border { width: 1; color: KorUI.brandGreen }
        antialiasing: true
    }
    OverlayHandles {
        parent: frame.parent  // Over the frames of all other overlays, since all of them can be seen.
        visible: frame.visible && frame.selected
        frame: frame
        overlayId: frame.overlayId
        isVideo: frame.overlayType === Webcam.OverlayKind.Video
    }
}
