import QtQuick
import KorIcon 1.0
import KorTS 1.0
import KorUI 1.0
import KorViews 1.0
import Webcam 1.0
import "../../def"
import "../bottompopup"

/// The bar under the preview: microphone and format at the left, the camera's modes and meetings in the middle,
/// recording, photo and teleprompter at the right.
Item {
    id: bar

    /// The bar has come out once.
    property bool coldStartPlayed: false

    readonly property CameraKorva camera: Zeruzezera.camera
    readonly property bool compact: camera !== null && width <= (camera.can(Capability.OverheadShot) ? 1100 : 860)
    readonly property bool previewOff: Previewer.state === PreviewRecordEnums.PreviewState.PreviewClosed
                                       || Previewer.state === PreviewRecordEnums.PreviewState.PreviewOccupied
    // The small buttons are level with the middle of the round ones, and flush with the preview's edges.
    readonly property int smallButtonsY: 11
    readonly property int sideMargin: 32
    /// The round buttons keep this distance from the bar's beginning, and share what the others leave.
    readonly property int modesMargin: compact ? 286 : 302
    readonly property real modesRoom: width - modesMargin - captureRow.width - sideMargin
    readonly property int modes: modeButtons.visibleChildren.length + 1
    readonly property int widestMode: compact ? Math.min(92, modesRoom / modes) : 160
    readonly property int narrowestMode: compact ? Math.min(70, widestMode) : 90
    /// In a narrower place the bar is drawn smaller, as its round buttons would lie on each other.
    readonly property real leastWidth: 286 + modes * 58 + captureRow.width + sideMargin + 8

    function setAiRecordPosition() {
        QmlHelper.setAiRecordPosition(meetingButton, 0, 0)
    }

    function unmuteMicrophone() {
        microphone.unmute()
    }

    function togglePreview() {
        if (previewOff)
            Previewer.openPreviewByUser()
        else if (Previewer.recordingOn)
            Views.exitRecordingPreviewer.open()
        else
            Previewer.closePreviewByUser()
    }

    enabled: camera !== null

    Row {
        anchors { left: parent.left; leftMargin: bar.sideMargin }
        y: bar.smallButtonsY
        spacing: 8

        Row {
            spacing: 1

            MicrophoneButton {
                id: microphone
                objectName: "microphoneButton"
                joinedRight: true
            }
            DefMicUpPopup { objectName: "microphoneMenu" }
        }
        BarButton {
            objectName: "previewButton"
            glyph: bar.previewOff ? KorIcon.iconCameraBan : KorIcon.iconCamera
            glyphColor: bar.previewOff ? KorUI.error : KorUI.text01
            hint: TS.korTr(bar.previewOff ? "preview_on" : "preview_off")
            onClicked: bar.togglePreview()
        }
        FormatMenu { objectName: "formatMenu" }
        MenuButton {
            objectName: "mirrorMenu"
            joinedLeft: false
            glyph: KorIcon.iconAFliphorizontal
            glyphSize: 16
            hint: TS.korTr("choose_mirroring")
            menu: MirrorPop {}
        }
    }
    ModeButtons {
        id: modeButtons
        anchors.left: parent.left
        anchors.leftMargin: Math.max(Math.round((bar.width - width - meetingButton.width) / 2), bar.modesMargin)
        maxWidth: bar.widestMode
        minWidth: bar.narrowestMode
        coldStartPlayed: bar.coldStartPlayed
    }
    MeetingButton {
        id: meetingButton
        anchors.left: modeButtons.right
        maxWidth: bar.widestMode
        minWidth: bar.narrowestMode
        onXChanged: bar.setAiRecordPosition()
    }
    Row {
        id: captureRow
        anchors { right: parent.right; rightMargin: bar.sideMargin }
        y: bar.smallButtonsY
        spacing: 8

        CaptureButtons {}
        BarButton {
            objectName: "teleprompterButton"
            implicitWidth: 36
            glyph: KorIcon.iconAVoiceovercue
            hint: TS.korTr("teleprompter_script")
            onClicked: {
                TeleprompterViewModel.reportClickTeleprompterEntry()
                Views.teleprompterManager.made().showAndActivate()
            }
        }
    }
}
