import QtQuick
import KorTS 1.0
import Webcam 1.0
import "../../def"

/// How the player plays.
TeleprompterSettingsSheet {
    width: 248
    heading: TS.korTr("teleprompter_playback_settings")
    onResetClicked: {
        TeleprompterViewModel.scrollSpeed = 32
        TeleprompterViewModel.countdownEnabled = true
        TeleprompterViewModel.countdownSec = 3
        TeleprompterViewModel.guideLineEnabled = true
        TeleprompterViewModel.loopEnabled = false
        TeleprompterViewModel.playerAlwaysOnTop = true
    }

    component SwitchRow: DefGestureControl {
        /// The view model's property that it shows and changes.
        required property string setting

        width: parent.width
        height: 32
        checked: TeleprompterViewModel[setting]
        Accessible.role: Accessible.CheckBox
        Accessible.name: labelName
        Accessible.checked: checked
        Accessible.onToggleAction: toggle()
        onToggle: TeleprompterViewModel[setting] = !TeleprompterViewModel[setting]
    }

    TeleprompterSlider {
        labelText: TS.korTr("teleprompter_scroll_speed")
        from: 0
        to: 100
        actual: Math.round(TeleprompterViewModel.scrollSpeed)
        onWanted: value => TeleprompterViewModel.scrollSpeed = value
    }
    SwitchRow {
        labelName: TS.korTr("teleprompter_enable_countdown")
        setting: "countdownEnabled"
    }
    TeleprompterSlider {
        visible: TeleprompterViewModel.countdownEnabled
        labelText: TS.korTr("teleprompter_countdown")
        from: 1
        to: 10
        validator: RegularExpressionValidator { regularExpression: /[1-9]\d?/ }
        actual: TeleprompterViewModel.countdownSec
        onWanted: value => TeleprompterViewModel.countdownSec = Math.round(value)
    }
    SwitchRow {
        labelName: TS.korTr("teleprompter_show_reading_line")
        setting: "guideLineEnabled"
    }
    SwitchRow {
        labelName: TS.korTr("teleprompter_loop_scrolling")
        setting: "loopEnabled"
    }
    SwitchRow {
        labelName: TS.korTr("teleprompter_player_always_on_top")
        setting: "playerAlwaysOnTop"
    }
}
