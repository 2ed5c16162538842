import QtQuick
import KorIcon 1.0
import KorTS 1.0
import KorUI 1.0
import KorViews 1.0
import Webcam 1.0
import "../../custom"
import "../bottompopup"

/// Shows the preview's format, and opens the menu of the others.
BarButton {
    id: button

    readonly property CameraKorva camera: Zeruzezera.camera
    /// Why the format can't be changed now, as a translation key.
    readonly property string fixed: {
        if (camera?.whiteBoardMode || camera?.smartWhiteMode)
            return "format_fixed_in_whiteboard"
        const meetingListens = AiRecordingViewModel.meetingOn && AudioZeruzezera.isSelectedMicrophoneFromCamera
        if (meetingListens || !Previewer.recorderIdle)
            return "format_fixed_while_recording"
        return Previewer.followsCall ? "format_fixed_in_call" : ""
    }

    implicitWidth: Math.max(80, face.implicitWidth + 20)
    // Also after a failed stream, whose format may be the reason.
    enabled: camera !== null && fixed === "" && (Previewer.previewing || Previewer.streamFailed)
    hint: TS.korTr("choose_format")
    obstacle: enabled ? "" : TS.korTr(fixed || Previewer.previewStreamMainDesc)
    expanded: menu.shown
    // The menu stays through the switch that one of its own choices has begun.
    onEnabledChanged: if (!enabled && !Previewer.resolutionSwitching) menu.close()
    onClicked: {
        if (camera.allowMultiAppAccess)  // Several programs share the camera's one format.
            Views.allowMultiAppAccess.open()
        else
            menu.setShown(!menu.shown)
    }

    Row {
        id: face
        anchors.centerIn: parent
        spacing: 6

        CustomText {
            text: Previewer.selectShowName
            font.pixelSize: 13
            colorDisable: KorUI.text05
        }
        KorIconText {
            anchors.verticalCenter: parent.verticalCenter
            width: 10
            height: 10
            text: KorIcon.iconAArrowUpLine15
            colorNormal: KorUI.text02
            colorDisable: KorUI.text05
        }
    }
    LazyPopup {
        id: menu
        secondary: false

        FormatPop {}
    }
}
