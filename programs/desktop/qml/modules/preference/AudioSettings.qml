pragma ComponentBehavior: Bound

import QtQuick
import KorIcon 1.0
import KorTS 1.0
import Webcam 1.0
import "../../def"
import "../camera"

/// The audio page of the preferences: how the camera's microphone listens.
CameraPage {
    id: page

    function scrollToAudioDirection() {
        if (direction.visible)
            scrollTo(direction)
    }

    PageSection {
        visible: page.camera?.supportAudioCaptureMode ?? false
        title: TS.korTr("audio_mode")
        hint: TS.korTr("audio_mode_tip")

        Row {
            anchors.left: parent.left
            spacing: 32

            Repeater {
                model: ["near_mode", "far_mode", "live_broadcast_mode"]

                RadioOption {
                    required property string modelData
                    required property int index

                    height: 24
                    enabled: modelData === "live_broadcast_mode" || !Previewer.is4kVertical
                    text: TS.korTr(modelData)
                    imageText: KorIcon.iconBangzhu1
                    imageHoverText: TS.korTr(modelData + "_tip")
                    current: index === page.camera?.audioCaptureMode
                    onChosen: page.camera.audioCaptureMode = index
                }
            }
        }
    }
    PageSection {
        id: direction
        visible: page.camera?.supportSoundWall ?? false
        title: TS.korTr("audio_mode")
        hint: TS.korTr("audio_mode_tip")

        Repeater {
            model: ["standard", "wide", "focus", "music"]

            AudioDirectionCard { width: direction.width }
        }
    }
    CheckOption {
        visible: page.camera?.can(Capability.UltimatePrivacy) ?? false
        text: TS.korTr("right_other_untilPrivacy")
        description: TS.korTr("right_other_untilPrivacy_g_des")
        checked: page.camera?.ultiPrivacyModeChecked ?? false
        onToggle: page.camera.ultiPrivacyModeChecked = !checked
    }
    PageSection {
        visible: (page.camera?.supportAllowHostAdjustVolume ?? false) && AudioZeruzezera.isSelectedMicrophoneFromCamera
        enabled: Zeruzezera.showAudioVolumeSetting
        spacing: 4

        CheckOption {
            text: TS.korTr("allow_adjust_microphone_volume")
            checked: Settings.enableHostAdjustMicrophoneVolume
            onToggle: Settings.enableHostAdjustMicrophoneVolume = !checked
        }
        ValueSlider {
            objectName: "inputVolume"
            anchors { left: parent.left; leftMargin: 24 }
            width: 336
            height: 50
            setRecHeight: 32
            enabled: Settings.enableHostAdjustMicrophoneVolume
            labelText: TS.korTr("audio_input_volume")
            from: 0
            to: 1
            stepSize: 0.01
            shownFactor: 100
            actual: AudioInputDeviceZeruzezera.volume
            onWanted: volume => AudioInputDeviceZeruzezera.volume = volume
        }
    }
}
