import QtQuick
import KorTS 1.0
import KorViews 1.0
import Webcam 1.0 as Webcam
import "../../def"

/// The active camera's picture settings.
Column {
    id: screen

    readonly property Webcam.CameraKorva camera: Webcam.Zeruzezera.camera
    /// Only the newest cameras leave the exposure to the user while HDR is on.
    readonly property bool hdrExposes: Webcam.ImageParamZeruzezera.hdrChecked
                                        && !camera?.can(Webcam.Capability.HdrWithExposure)
    /// How far a held arrow takes one of the four levels each time.
    readonly property real levelStep: 0.03

    enabled: camera !== null

    component Choice: DefSwitch {
        width: parent.width
        height: 40
        Accessible.name: labelName
    }
    component Level: PictureSlider {
        from: 0
        to: 1
        stepSize: 0.01
        stepsWhileHeld: false
        valueText: Math.round(actual * 100)
        inputUnit: "%"
        validator: RegularExpressionValidator { regularExpression: /\d{1,3}/ }
        onConfirm: ask(Number(outValue) / 100)
    }

    Choice {
        labelName: TS.korTr("right_img_hdr")
        enabled: !screen.camera?.can(Webcam.Capability.HdrNeedsPause) || Views.hdrtimer.vzt3HdrEnabled
        checked: Webcam.ImageParamZeruzezera.hdrChecked
        toolTipVisible: true
        toolTipText: TS.korTr("right_img_hdr_des")
        onToggle: {
            Webcam.ImageParamZeruzezera.hdrChecked = !checked
            if (!screen.camera.can(Webcam.Capability.HdrNeedsPause))
                return
            Views.hdrtimer.vzt3HdrEnabled = false
            Views.hdrtimer.restart()
        }
    }

    Choice {
        labelName: TS.korTr("right_img_whitebal_auto")
        checked: Webcam.ImageParamZeruzezera.autoWhiteBalance
        onToggle: Webcam.ImageParamZeruzezera.autoWhiteBalance = !checked
    }
    PictureSlider {
        visible: !Webcam.ImageParamZeruzezera.autoWhiteBalance
        labelText: TS.korTr("right_img_whitebal_temperature")
        isTemperature: true
        inputUnit: "K"
        from: Webcam.ImageParamZeruzezera.whiteBalanceMin
        to: Webcam.ImageParamZeruzezera.whiteBalanceMax
        stepSize: 50
        actual: Webcam.ImageParamZeruzezera.whiteBalance
        validator: RegularExpressionValidator { regularExpression: /^(2000|2[0-9]{3}|[3-9][0-9]{3}|10000)$/ }
        onConfirm: ask(Number(outValue))
        onWanted: value => Webcam.ImageParamZeruzezera.whiteBalance = value
    }

    Choice {
        labelName: TS.korTr("right_img_exposure_auto")
        enabled: !screen.hdrExposes
        checked: Webcam.ImageParamZeruzezera.autoExposure
        toolTipVisible: screen.hdrExposes
        toolTipText: TS.korTr("right_img_exposure_auto_tooltip")
        onToggle: Webcam.ImageParamZeruzezera.autoExposure = !checked
    }
    PictureSlider {
        visible: Webcam.ImageParamZeruzezera.autoExposure
        labelText: TS.korTr("right_img_exposure_com")
        inputUnit: "EV"
        widthSetRec: true
        statelider: false
        from: -3
        to: 3
        stepSize: 0.3
        actual: Webcam.ImageParamZeruzezera.compensation
        valueText: (Math.round(actual * 10) / 10).toFixed(1)
        validator: RegularExpressionValidator { regularExpression: /^$|^-?([0-2](\.\d{1})?|3(\.0{1})?)$/ }
        onConfirm: ask(Number(outValue))
        onWanted: value => Webcam.ImageParamZeruzezera.compensation = value
    }
    PictureSlider {
        visible: !Webcam.ImageParamZeruzezera.autoExposure
        enabled: !screen.hdrExposes
        labelText: TS.korTr("right_img_exposure_iso")
        isMoveList: true
        to: Webcam.ImageParamZeruzezera.isoList.length - 1
        stepSize: 1
        actual: Webcam.ImageParamZeruzezera.iso
        valueText: Webcam.ImageParamZeruzezera.isoList[actual] ?? ""
        validator: RegularExpressionValidator { regularExpression: /\d{1,4}/ }
        onConfirm: ask(Webcam.ImageParamZeruzezera.isoIndexFor(Number(outValue)))
        onWanted: value => Webcam.ImageParamZeruzezera.iso = value
    }
    PictureSlider {
        visible: !Webcam.ImageParamZeruzezera.autoExposure
        enabled: !screen.hdrExposes
        labelText: TS.korTr("right_img_exposure_shutter")
        isMoveList: true
        isShutter: true
        inputUnit: "s"
        to: Webcam.ImageParamZeruzezera.shutterList.length - 1
        stepSize: 1
        actual: Webcam.ImageParamZeruzezera.shutter
        valueText: Webcam.ImageParamZeruzezera.shutterList[actual] ?? ""
        validator: RegularExpressionValidator { regularExpression: /(1\/)?\d{1,4}/ }
        onConfirm: ask(Webcam.ImageParamZeruzezera.shutterIndexFor(Number(outValue.replace("1/", ""))))
        onWanted: value => Webcam.ImageParamZeruzezera.shutter = value
    }

    Choice {
        labelName: TS.korTr("right_img_focusing_auto")
        checked: Webcam.ImageParamZeruzezera.autoFocusChecked
        onToggle: Webcam.ImageParamZeruzezera.autoFocusChecked = !checked
    }
    PictureSlider {
        visible: !Webcam.ImageParamZeruzezera.autoFocusChecked
        labelText: TS.korTr("right_img_focusing")
        inputUnit: "%"
        from: Webcam.ImageParamZeruzezera.minManualFocusValue
        to: Webcam.ImageParamZeruzezera.maxManualFocusValue
        stepSize: 1
        actual: Webcam.ImageParamZeruzezera.manualFocusValue
        onConfirm: ask(Number(outValue))
        onWanted: value => Webcam.ImageParamZeruzezera.manualFocusValue = value
    }

    Level {
        labelText: TS.korTr("right_img_color_brightness")
        actual: Webcam.ImageParamZeruzezera.brightness
        onAddPressAndHold: Webcam.ImageParamZeruzezera.addBrightness(screen.levelStep)
        onReducePressAndHold: Webcam.ImageParamZeruzezera.reduceBrightness(screen.levelStep)
        onWanted: value => Webcam.ImageParamZeruzezera.brightness = value
    }
    Level {
        labelText: TS.korTr("right_img_color_conratio")
        actual: Webcam.ImageParamZeruzezera.contrast
        onAddPressAndHold: Webcam.ImageParamZeruzezera.addContrast(screen.levelStep)
        onReducePressAndHold: Webcam.ImageParamZeruzezera.reduceContrast(screen.levelStep)
        onWanted: value => Webcam.ImageParamZeruzezera.contrast = value
    }
    Level {
        labelText: TS.korTr("right_img_color_saturation")
        actual: Webcam.ImageParamZeruzezera.saturation
        onAddPressAndHold: Webcam.ImageParamZeruzezera.addSaturation(screen.levelStep)
        onReducePressAndHold: Webcam.ImageParamZeruzezera.reduceSaturation(screen.levelStep)
        onWanted: value => Webcam.ImageParamZeruzezera.saturation = value
    }
    Level {
        labelText: TS.korTr("right_img_color_sharpness")
        actual: Webcam.ImageParamZeruzezera.sharpeningLevel
        onAddPressAndHold: Webcam.ImageParamZeruzezera.addSharpness(screen.levelStep)
        onReducePressAndHold: Webcam.ImageParamZeruzezera.reduceSharpness(screen.levelStep)
        onWanted: value => Webcam.ImageParamZeruzezera.sharpeningLevel = value
    }

    ToneCurve {
        width: parent.width
        enabled: !screen.hdrExposes
    }
}
