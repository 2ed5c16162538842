import KorIcon 1.0
import KorTS 1.0
import KorUI 1.0
import Webcam 1.0

/// Mutes the sound of recordings, and shows whenever they would be silent.
BarButton {
    readonly property CameraKorva camera: Zeruzezera.camera
    /// The microphone belongs to a camera that is in privacy mode.
    readonly property bool withdrawn: camera !== null && camera.privacyModeChecked
                                      && AudioZeruzezera.isSelectedMicrophoneFromCamera
    readonly property bool turnedDown: camera !== null && camera.supportAllowHostAdjustVolume
                                       && Settings.enableHostAdjustMicrophoneVolume
                                       && AudioInputDeviceZeruzezera.volume === 0
    readonly property bool muted: Previewer.muteRecording || turnedDown
                                  || (withdrawn && (camera?.ultiPrivacyModeChecked ?? false))

    function unmute() {
        if (AudioInputDeviceZeruzezera.volume === 0)
            AudioInputDeviceZeruzezera.volume = 0.5
        Previewer.muteRecording = false
    }

    glyph: muted ? KorIcon.iconMicBan : KorIcon.iconMic
    glyphColor: muted ? KorUI.error : KorUI.text01
    hint: TS.korTr(withdrawn ? "remote_leave_privacy" : muted ? "mic_tip_unmute" : "mic_tip_mute")
    onClicked: {
        const wasMuted = muted
        if (withdrawn)
            camera.privacyModeChecked = false
        else if (!wasMuted)
            Previewer.muteRecording = true
        if (wasMuted)
            unmute()
    }
}
