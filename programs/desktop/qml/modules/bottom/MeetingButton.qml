pragma ComponentBehavior: Bound

import QtQuick
import KorIcon 1.0
import KorTS 1.0
import KorViews 1.0
import Webcam 1.0
import "../../custom"
import "../../def"
import "../bottompopup"

/// Starts a meeting's recording, or brings its window back. Its menu leads to the recorded meetings.
CustomPreviewButton {
    id: button

    objectName: "meetingButton"
    type: CustomPreviewButton.Type.MEETING
    txt: AiRecordingViewModel.meetingOn ? AiRecordingViewModel.recordingTime : TS.korTr("airecording.meeting")
    hint: AiRecordingViewModel.meetingOn ? TS.korTr("airecording.started") : TS.korTr("start.airecord")
    normalPic: AiRecordingViewModel.paused ? KorIcon.iconAiRecordPause : KorIcon.iconRecordingai
    isWorking: AiRecordingViewModel.meetingOn
    Accessible.name: hint
    onClicked: Views.aiRecorderPopup.startOrShow()

    modePopup: BarPopup {
        id: menu
        width: Math.max(200, 2 * padding + Math.max(list.implicitWidth, settings.implicitWidth))
        gap: button.popupGap

        component Entry: DropDownEntry {
            width: parent.width
            height: 36
            onClicked: menu.close()
        }

        contentItem: Column {
            Entry {
                id: list
                text: TS.korTr("airecording.list")
                onClicked: Views.aiSummaryList.made().showAndActivate()
            }
            Entry {
                id: settings
                text: TS.korTr("airecording.settings")
                onClicked: Views.softwareSettings.openAiRecordSettings()
            }
        }
    }
}
