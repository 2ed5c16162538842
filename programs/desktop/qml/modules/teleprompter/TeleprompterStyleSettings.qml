import QtQuick
import KorTS 1.0
import KorUI 1.0
import Webcam 1.0

/// How the player looks.
TeleprompterSettingsSheet {
    width: 264
    heading: TS.korTr("teleprompter_style_settings")
    onResetClicked: {
        TeleprompterViewModel.fontSize = 32
        TeleprompterViewModel.textColor = "default"
        TeleprompterViewModel.backgroundColor = "default"
        TeleprompterViewModel.backgroundOpacity = 1
    }

    TeleprompterSlider {
        labelText: TS.korTr("teleprompter_font_size")
        from: 24
        to: 270
        validator: RegularExpressionValidator { regularExpression: /\d{1,3}/ }
        actual: TeleprompterViewModel.fontSize
        onWanted: value => TeleprompterViewModel.fontSize = Math.round(value)
    }
    TeleprompterSwatches {
        objectName: "textColors"
        text: TS.korTr("teleprompter_text_color")
        colors: ["#FFFFFF", "#292929", "#FF6B8A", "#FA9947", "#23F29B", "#4CCCFF", "#A97DFF"]
        current: TeleprompterViewModel.textColor === "default" ? String(KorUI.text01) : TeleprompterViewModel.textColor
        onChosen: color => TeleprompterViewModel.textColor = color
    }
    // The slider shows the transparency, the opposite of the stored opacity.
    TeleprompterSlider {
        labelText: TS.korTr("teleprompter_background_opacity")
        from: 0
        to: 100
        inputUnit: "%"
        actual: Math.round((1 - TeleprompterViewModel.backgroundOpacity) * 100)
        onWanted: value => TeleprompterViewModel.backgroundOpacity = 1 - Math.round(value) / 100
    }
    TeleprompterSwatches {
        objectName: "backgroundColors"
        text: TS.korTr("teleprompter_background_color")
        colors: ["default", "#FFFFFF", "#000000", "#222528", "#F48CA2", "#F4B773", "#5AEBAE", "#76D0F4", "#B799F4"]
        current: TeleprompterViewModel.backgroundColor
        onChosen: color => TeleprompterViewModel.backgroundColor = color
    }
}
