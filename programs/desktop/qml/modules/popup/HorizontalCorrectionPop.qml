import QtQuick
import KorTS 1.0
import KorUI 1.0
import Webcam 1.0
import "../../custom"

/// Shows what horizontal correction does before it is first switched on.
QuestionPop {
    titleStr: TS.korTr("open_horizontal_correction")
    description: TS.korTr("open_horizontal_correction_desc")
    cancelText: TS.korTr("Cancel")
    checkboxVisible: true
    checkboxStr: TS.korTr("no_prompt_again")
    tipImgVis: false
    onNameToggle: checkboxChecked = !checkboxChecked
    onVisibleChanged: checkboxChecked = false
    onConfirmed: {
        Settings.setHorizontalCorrectionGuideEnabled(!checkboxChecked)
        Zeruzezera.camera.horizontalCorrectionChecked = true
    }

    component Example: Column {
        id: example

        /// "off" or "on".
        required property string correction
        required property string caption

        spacing: 6

        Image {
            width: 202
            height: 114
            source: `qrc:/image/images/popup/horizontalcorrection/horizontalcorrection_${example.correction}.jpg`
            layer.enabled: GraphicsInfo.api !== GraphicsInfo.Software
            layer.effect: RoundMask { corner: 8 }
        }
        CustomText {
            width: parent.width
            text: example.caption
            colorNormal: KorUI.text03
        }
    }

    illustration: Row {
        spacing: 12

        Example {
            correction: "off"
            caption: TS.korTr("hc_off")
        }
        Example {
            correction: "on"
            caption: TS.korTr("hc_on")
        }
    }
}
