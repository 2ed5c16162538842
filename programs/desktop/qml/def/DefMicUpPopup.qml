import KorTS 1.0
import "../modules/bottom"
import "../modules/bottompopup"

/// The arrow beside the microphone button, with the choice of the microphone.
MenuButton {
    hint: TS.korTr("choose_microphone")
    menu: MicrophonePop {}
}
