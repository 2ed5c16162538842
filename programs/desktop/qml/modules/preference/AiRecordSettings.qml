import QtQuick
import KorTS 1.0
import KorUI 1.0
import KorViews 1.0
import Webcam 1.0
import "../../def"
import "../others"

/// The preferences' page for the recording of meetings.
PreferencePage {
    id: page

    /// The camera can't tell when a program listens to its microphone.
    readonly property bool cameraTooOld: Zeruzezera.camera !== null && !Zeruzezera.camera.supportMeetingReminder

    PageSection {
        title: TS.korTr("airecording.save_location")
        hint: TS.korTr("airecording.save_location_hint")

        DefTextEditorSelector {
            objectName: "aiRecordingPath"
            width: parent.width
            height: 36
            txt: Settings.aiRecordingPath
            Accessible.name: TS.korTr("airecording.save_location")
            onSelectFodderStr: folder => Settings.aiRecordingPath = folder

            Rectangle {
                anchors.fill: parent
                radius: KorUI.radiusStandard
                color: "transparent"
                border { width: 1; color: KorUI.border01 }
            }
        }
        DialogButton {
            anchors.left: parent.left
            text: TS.korTr("airecording.list")
            onClicked: Views.aiSummaryList.made().showAndActivate()
        }
    }
    PageSection {
        title: TS.korTr("airecording.reminders")

        CheckOption {
            objectName: "meetingReminder"
            enabled: !page.cameraTooOld || checked
            text: TS.korTr("airecording.remind_me")
            description: page.cameraTooOld ? TS.korTr("airecording.remind_unsupported")
                                           : TS.korTr("airecording.remind_me_hint")
            checked: Settings.enableMeetingReminder
            onToggle: AiRecordingViewModel.setRemindersOn(!checked)
        }
        CheckOption {
            text: TS.korTr("airecording.tell_when_saved")
            checked: Settings.showClickViewRecording
            onToggle: Settings.showClickViewRecording = !checked
        }
    }
}
