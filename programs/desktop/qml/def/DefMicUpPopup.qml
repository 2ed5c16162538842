pragma ComponentBehavior: Bound

import KorTS 1.0
import "../modules/bottom"
import "../modules/bottompopup"

/// The arrow beside the microphone button, with the choice of the microphone.
MenuButton {
    id: button

    signal openAudioSetting()

    hint: TS.korTr("choose_microphone")
    menu: MicrophonePop {
        onOpenAudioSetting: button.openAudioSetting()
    }
}
