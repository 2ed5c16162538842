import QtQuick
import KorIcon 1.0
import KorTS 1.0
import KorUI 1.0
import KorViews 1.0
import Webcam 1.0
import "../../custom"

/// Recording and photo. The buttons of a running recording need more room, and take it at the left, so that no other
/// button moves unless the window is very narrow.
Row {
    id: buttons

    readonly property bool paused: Previewer.recorderState === PreviewRecordEnums.RecorderState.Paused
    readonly property bool running: Previewer.recorderState === PreviewRecordEnums.RecorderState.Recording

    /// Why there is no picture, if it's known.
    readonly property string obstacle: TS.korTr(Previewer.previewStreamMainDesc)

    function record() {
        if (AudioZeruzezera.audioDeviceValid)
            Views.exitprivacyMsg.guard("record", () => Previewer.startRecording())
        else
            Views.notify("toast_audio_device_is_initing")
    }

    spacing: 8

    BarButton {
        objectName: "recordButton"
        visible: Previewer.recorderIdle
        enabled: Previewer.previewing
        glyph: KorIcon.iconRecord
        glyphSize: 24
        glyphColor: KorUI.error
        hint: TS.korTr("videotape_on")
        obstacle: buttons.obstacle
        onClicked: buttons.record()
    }
    Row {
        visible: !Previewer.recorderIdle

        BarButton {
            objectName: "pauseButton"
            implicitWidth: 36 + clock.width + 10
            joinedRight: true
            enabled: buttons.running || buttons.paused
            hint: TS.korTr(buttons.paused ? "record_resume" : "record_pause")
            onClicked: buttons.paused ? Previewer.continueRecording() : Previewer.pauseRecording()

            KorIconText {
                anchors { left: parent.left; leftMargin: 10; verticalCenter: parent.verticalCenter }
                width: 20
                height: 20
                text: buttons.paused ? KorIcon.iconPlay : KorIcon.iconPause
            }
            CustomText {
                id: clock
                objectName: "recordingTime"
                anchors { left: parent.left; leftMargin: 36 }
                width: Math.max(40, implicitWidth)
                height: parent.height
                text: Previewer.recordingTime
                font.pixelSize: 13

                SequentialAnimation on opacity {
                    running: buttons.paused
                    loops: Animation.Infinite
                    onStopped: clock.opacity = 1

                    NumberAnimation { to: 0.3; duration: 750; easing.type: Easing.InOutSine }
                    NumberAnimation { to: 1; duration: 750; easing.type: Easing.InOutSine }
                }
            }
        }
        BarButton {
            objectName: "stopButton"
            joinedLeft: true
            glyph: KorIcon.iconStop
            glyphSize: 24
            glyphColor: KorUI.error
            hint: TS.korTr("videotape_off")
            onClicked: Previewer.stopRecording(PreviewRecordEnums.FinishRecordReason.MainWindowClicked)
        }
    }
    BarButton {
        objectName: "photoButton"
        enabled: Previewer.previewing
        glyph: KorIcon.iconScreenshot
        hint: TS.korTr("screenshot")
        obstacle: buttons.obstacle
        onClicked: Views.exitprivacyMsg.guard("capture", () => Previewer.capturePic())
    }
}
