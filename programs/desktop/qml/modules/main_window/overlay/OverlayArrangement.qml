import QtQuick
import KorIcon 1.0
import KorTS 1.0
import KorUI 1.0
import Webcam 1.0 as Webcam
import "../../../custom"

/// The end of both toolbars: the selected overlay's rotation and layer.
Row {
    spacing: 2

    OverlayToolbarDivider {}
    KorIconText {
        anchors.verticalCenter: parent.verticalCenter
        width: 20
        height: 16
        text: KorIcon.iconRotation
        colorNormal: KorUI.text03
    }
    OverlayRotationInput {}
    OverlayToolbarDivider {}
    OverlayToolbarButton {
        text: TS.korTr("text_overlay_move_top")
        glyph: KorIcon.iconTop
        enabled: Webcam.OverlayViewModel.selectedIndex > 0
        onClicked: Webcam.OverlayZeruzezera.bringOverlayToFront(Webcam.OverlayViewModel.selectedId)
    }
    OverlayToolbarButton {
        text: TS.korTr("text_overlay_move_bottom")
        glyph: KorIcon.iconBottom
        enabled: Webcam.OverlayViewModel.selectedIndex < Webcam.OverlayViewModel.overlayCount - 1
        onClicked: Webcam.OverlayZeruzezera.sendOverlayToBack(Webcam.OverlayViewModel.selectedId)
    }
}
