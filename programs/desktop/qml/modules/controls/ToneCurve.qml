import QtQuick
import QtQuick.Layouts
import KorIcon 1.0
import KorTS 1.0
import KorUI 1.0
import Webcam 1.0 as Webcam
import "../../custom"

/// The tone curve's canvas under its title and buttons.
Column {
    bottomPadding: 12

    RowLayout {
        width: parent.width
        height: 40
        spacing: 0

        CustomText {
            Layout.fillWidth: true
            text: TS.korTr("right_img_exposure_curve")
            font.pixelSize: 13
            horizontalAlignment: Text.AlignLeft
            colorDisable: KorUI.text04
        }
        IconButton {
            enabled: canvas.canDelete
            text: TS.korTr("curve_delete_point")
            glyph: KorIcon.iconTrashmini
            onClicked: canvas.deleteSelected()
        }
        IconButton {
            objectName: "resetCurve"
            Layout.rightMargin: -6
            enabled: Webcam.Zeruzezera.camera?.privacyModeChecked === false
            text: TS.korTr("smartboard_reset")
            glyph: KorIcon.iconZhongzhi1
            onClicked: Webcam.SplineManager.resetControlPoint()
        }
    }
    CurveCanvas {
        id: canvas
        anchors.horizontalCenter: parent.horizontalCenter
    }
}
