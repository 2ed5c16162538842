import QtQuick
import QtQuick.Layouts
import KorIcon 1.0
import KorTS 1.0
import KorUI 1.0
import Webcam 1.0
import "../../custom"
import "../bottom"

/// The recorded time, and the buttons to mute, to pause and to stop.
RowLayout {
    spacing: 8

    component Plate: Rectangle {
        required property BarButton button

        radius: KorUI.radiusStandard
        color: button.hovered ? KorUI.block02 : KorUI.block01
        border { width: button.visualFocus ? 1 : 0; color: KorUI.brandGreen }
    }

    CustomText {
        objectName: "meetingTime"
        Layout.fillWidth: true
        text: AiRecordingViewModel.recordingTime
        font { pixelSize: 30; weight: Font.Medium }
        horizontalAlignment: Text.AlignLeft
        colorNormal: AiRecordingViewModel.paused ? KorUI.text04 : KorUI.text01
    }
    MicrophoneButton {
        id: microphone
        objectName: "meetingMicrophone"
        background: Plate { button: microphone }
        onClicked: AiRecordingViewModel.reportMuteMicrophoneEvent(muted)
    }
    BarButton {
        id: pause
        objectName: "pauseMeeting"
        background: Plate { button: pause }
        glyph: AiRecordingViewModel.paused ? KorIcon.iconPlay : KorIcon.iconPause
        hint: AiRecordingViewModel.paused ? TS.korTr("record_resume") : TS.korTr("record_pause")
        onClicked: AiRecordingViewModel.togglePause()
    }
    BarButton {
        id: stop
        objectName: "stopMeeting"
        background: Plate {
            button: stop
            color: stop.hovered ? KorUI.error30 : KorUI.error20
        }
        glyph: KorIcon.iconStop
        glyphSize: 24
        glyphColor: KorUI.error
        hint: TS.korTr("airecording.stop")
        onClicked: AiRecordingViewModel.stopRecording()
    }
}
