import QtQuick
import QtQuick.Controls.Basic
import KorIcon 1.0
import KorTS 1.0
import KorUI 1.0
import Webcam 1.0 as Webcam
import "../../../custom"

/// In the middle of the selected video: plays it, pauses it, or plays it again after its end. A drag moves the video.
AbstractButton {
    id: button

    /// The selected overlay's, whose parent is as large as the picture.
    required property Item frame
    required property int overlayId
    /// The overlay is a video, and has room for it.
    property bool offered
    property bool pointerOnVideo

    readonly property bool paused: Webcam.OverlayViewModel.selectedOverlayPaused
    readonly property bool ended: paused && Webcam.OverlayViewModel.selectedOverlayFinished
                                  && !Webcam.OverlayViewModel.selectedOverlayLoop

    objectName: "playbackButton"
    width: 56
    height: 56
    visible: offered && (ended || pointerOnVideo || hovered || drag.active)
    hoverEnabled: true
    text: TS.korTr(ended ? "overlay_play_again" : paused ? "play" : "pause")
    onClicked: Webcam.OverlayZeruzezera.toggleOverlayPaused(overlayId)

    background: Rectangle {
        radius: width / 2
        color: button.paused ? KorUI.black30 : KorUI.black70
    }

    KorIconText {
        anchors.centerIn: parent
        width: 24
        height: 24
        text: button.ended ? KorIcon.iconZhongzhi1 : button.paused ? KorIcon.iconPlay : KorIcon.iconPause
        colorNormal: KorUI.white100
    }
    HoverHandler { cursorShape: Qt.PointingHandCursor }
    DragHandler {
        id: drag

        function inPicture(point) {
            return button.frame.parent.mapFromItem(null, point)
        }

        target: null
        onActiveChanged: {
            if (active)
                Webcam.OverlayEditor.press(button.overlayId, Webcam.OverlayEditor.Body, inPicture(centroid.scenePressPosition))
            else
                Webcam.OverlayEditor.release()
        }
        onCentroidChanged: if (active) Webcam.OverlayEditor.drag(inPicture(centroid.scenePosition))
    }
}
