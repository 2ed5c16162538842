import QtQuick
import QtQuick.Controls.Basic
import KorIcon 1.0
import KorTS 1.0
import KorUI 1.0
import Webcam 1.0 as Webcam
import "../../../custom"

/// In the middle of the selected video: plays it, pauses it, or plays it again after its end.
AbstractButton {
    id: button

    /// Its frame is that of the selected video, and has room for it.
    property bool offered
    property bool pointerOnVideo

    readonly property bool paused: Webcam.OverlayViewModel.selectedOverlayPaused
    readonly property bool ended: paused && Webcam.OverlayViewModel.selectedOverlayFinished
                                  && !Webcam.OverlayViewModel.selectedOverlayLoop

    objectName: "playbackButton"
    width: 56
    height: 56
    visible: offered && (ended || pointerOnVideo || hovered)
    hoverEnabled: true
    text: TS.korTr(ended ? "overlay_play_again" : paused ? "play" : "pause")
    onClicked: Webcam.OverlayZeruzezera.toggleOverlayPaused(Webcam.OverlayViewModel.selectedId)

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
}
