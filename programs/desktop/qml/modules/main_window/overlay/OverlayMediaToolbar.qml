pragma ComponentBehavior: Bound

import QtQuick
import KorIcon 1.0
import KorTS 1.0
import Webcam 1.0 as Webcam
import "../../../custom"

/// What can be done with the selected picture or video.
OverlayToolbar {
    id: toolbar

    readonly property int overlayId: Webcam.OverlayViewModel.selectedId
    readonly property bool isVideo: Webcam.OverlayViewModel.selectedType === Webcam.OverlayKind.Video

    implicitWidth: buttons.width + 16
    implicitHeight: buttons.height + 16

    Row {
        id: buttons
        anchors.centerIn: parent
        spacing: 2

        OverlayToolbarButton {
            text: TS.korTr("text_overlay_media_adaptive_size")
            glyph: KorIcon.iconAFitwidthandheight
            onClicked: Webcam.OverlayEditor.fitToPicture()
        }
        OverlayToolbarButton {
            text: TS.korTr("text_overlay_media_replace")
            glyph: toolbar.isVideo ? KorIcon.iconReplacevideo : KorIcon.iconReplaceimage
            onClicked: replacement.open({ forVideo: toolbar.isVideo, overlayId: toolbar.overlayId })
        }
        OverlayToolbarDivider { visible: toolbar.isVideo }
        OverlayToolbarButton {
            readonly property bool stands: Webcam.OverlayViewModel.selectedOverlayPaused
                                           || Webcam.OverlayViewModel.selectedOverlayFinished

            visible: toolbar.isVideo
            text: TS.korTr(stands ? "play" : "pause")
            glyph: stands ? KorIcon.iconPlay : KorIcon.iconPause
            onClicked: Webcam.OverlayZeruzezera.toggleOverlayPaused(toolbar.overlayId)
        }
        OverlayToolbarButton {
            visible: toolbar.isVideo
            text: TS.korTr("text_overlay_media_loop")
            glyph: KorIcon.iconLoop
            lit: Webcam.OverlayViewModel.selectedOverlayLoop
            onClicked: Webcam.OverlayZeruzezera.toggleOverlayLoop(toolbar.overlayId)
        }
        OverlayToolbarDivider {}
        OverlayToolbarButton {
            text: TS.korTr("right_other_h")
            glyph: KorIcon.iconAFliphorizontal
            lit: Webcam.OverlayViewModel.selectedMirrorH
            onClicked: Webcam.OverlayZeruzezera.toggleOverlayMirrorH(toolbar.overlayId)
        }
        OverlayToolbarButton {
            text: TS.korTr("right_other_v")
            glyph: KorIcon.iconAFlipvertical12
            lit: Webcam.OverlayViewModel.selectedMirrorV
            onClicked: Webcam.OverlayZeruzezera.toggleOverlayMirrorV(toolbar.overlayId)
        }
        OverlayArrangement {}
    }
    LazyPopup {
        id: replacement
        secondary: false

        OverlayFileDialog {
            property int overlayId

            onAccepted: Webcam.OverlayZeruzezera.updateOverlayContent(overlayId, String(file))
        }
    }
}
