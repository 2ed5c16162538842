import QtQuick
import QtQuick.Layouts
import KorIcon 1.0
import KorTS 1.0
import KorUI 1.0
import Webcam 1.0
import "../../custom"

/// The small window over all others in which the user follows a meeting's recording and sets its marks.
MeetingWindow {
    id: recorder

    // What is missing from the recording
    property bool microphoneMissing: false
    property bool loudspeakerMissing: false

    signal discardClicked()

    /// To the right of the screen, unless it is on that screen already. It keeps clear of the teleprompter's player, and
    /// has room to unfold below.
    function setPosition() {
        const playersEnd = 576
        const free = room()
        if (x >= free.x && x + width <= free.x + free.width && y >= free.y && y < free.y + free.height - 48)
            return
        x = free.x + free.width - width - 24
        y = free.y + Math.min(playersEnd, free.height - height - marks.leastHeight)
    }

    function forgetMissingSound() {
        microphoneWait.stop()
        microphoneMissing = loudspeakerMissing = false
    }

    function tell(key) {
        notice.passing = key
        noticeTime.restart()
    }

    function keepNote() {
        AiRecordingViewModel.markNote(note.text)
        note.clear()
        noteButton.checked = false
    }

    objectName: "recorderWindow"
    title: TS.korTr("airecording.started")
    width: 320
    height: column.y + column.implicitHeight + 16
    // It grows with its marks, but not beyond the screen's lower edge.
    onHeightChanged: {
        const free = Zeruzezera.screenAvailableGeometryForWindow(recorder)
        if (visible && y + height > free.y + free.height)
            y = Math.max(free.y, free.y + free.height - height)
    }

    StackingKeeper {
        id: stacking
        window: recorder.mainWindow
    }
    Timer {
        id: noticeTime
        interval: 5000
        onTriggered: notice.passing = ""
    }
    Timer {
        id: microphoneWait
        interval: 2000  // Another microphone takes over in half of that, if there is one.
        onTriggered: recorder.microphoneMissing = true
    }
    Connections {
        target: AiRecordingViewModel

        function onAboutToStop() { recorder.keepNote() }
        function onPhotoNeedsPreview() {
            recorder.tell(Zeruzezera.camera ? "airecording.photo_needs_preview" : "video_scree_nodected")
        }
        function onMarkFailed(reason) { recorder.tell(reason) }
        function onMicrophoneLost() { microphoneWait.start() }
        function onCaptureRestarted() { recorder.forgetMissingSound() }
        function onAudioSourceStartFailed(microphoneFailed, loudspeakerFailed) {
            recorder.microphoneMissing = microphoneFailed
            recorder.loudspeakerMissing = loudspeakerFailed
        }
    }

    ColumnLayout {
        id: column
        x: 16
        y: 10
        width: recorder.width - 2 * x
        spacing: 10

        RecorderHeader {
            id: header
            Layout.bottomMargin: -6
            onPreviewClicked: {
                previewShown = !previewShown
                if (previewShown)
                    AiRecordingViewModel.reportPreviewExpandEvent()
            }
            onDiscardClicked: recorder.discardClicked()
            onHideClicked: recorder.hide()
        }
        RecorderControls {}
        RowLayout {
            spacing: 8

            component Kind: MarkButton {
                Layout.fillWidth: true
                Layout.preferredWidth: 1
            }

            Kind {
                objectName: "markAudio"
                glyph: KorIcon.iconFlag
                text: TS.korTr("airecording.mark_audio")
                hint: TS.korTr("airecording.mark_audio_hint")
                onClicked: AiRecordingViewModel.markAudio()
            }
            Kind {
                objectName: "markPhoto"
                glyph: KorIcon.iconScreenshot
                text: TS.korTr("airecording.mark_photo")
                hint: TS.korTr("airecording.mark_photo_hint")
                onClicked: AiRecordingViewModel.markPhoto()
            }
            Kind {
                objectName: "markScreen"
                glyph: KorIcon.iconPreview
                text: TS.korTr("airecording.mark_screen")
                hint: TS.korTr("airecording.mark_screen_hint")
                onClicked: {
                    stacking.beforeMark()
                    AiRecordingViewModel.markScreen()
                }
            }
            Kind {
                id: noteButton
                objectName: "markNote"
                checkable: true
                glyph: KorIcon.iconATakingnotes
                text: TS.korTr("airecording.mark_note")
                onClicked: {
                    if (!checked)
                        return recorder.keepNote()
                    AiRecordingViewModel.reportFreeNoteButtonEvent()
                    recorder.requestActivate()
                    note.forceActiveFocus()
                }
            }
        }
        CustomTextFiled {
            id: note
            objectName: "noteField"
            Layout.fillWidth: true
            implicitHeight: 34
            visible: noteButton.checked
            leftPadding: 8
            maximumLength: 2000
            font.pixelSize: 13
            backgroundColor: KorUI.block01
            placeholderText: TS.korTr("airecording.note_placeholder")
            placeholderTextColor: KorUI.text04
            Accessible.name: TS.korTr("airecording.mark_note_hint")
            onAccepted: recorder.keepNote()
            Keys.onEscapePressed: {
                clear()
                recorder.keepNote()
            }
        }
        RecorderPicture {
            objectName: "meetingPicture"
            Layout.fillWidth: true
            visible: header.previewShown
        }
        MarkList {
            id: marks

            /// What the screen has for it below its upper edge.
            readonly property real freeHeight: {
                const free = Zeruzezera.screenAvailableGeometryForWindow(recorder)
                const below = 16 + (notice.visible ? notice.height + column.spacing : 0)
                return free.y + free.height - recorder.y - column.y - y - below
            }

            Layout.fillWidth: true
            // Where the screen ends it scrolls, since the window would move with its buttons at each mark.
            Layout.preferredHeight: Math.min(implicitHeight, Math.max(leastHeight, freeHeight))
            visible: count > 0
        }
        // The last of all, so that no button moves when it comes or goes.
        RecorderNotice {
            id: notice

            /// The key of what is told for a moment; then comes again what is missing.
            property string passing
            readonly property string missing: recorder.microphoneMissing && recorder.loudspeakerMissing ? "airecording.no_sound"
                                              : recorder.microphoneMissing ? "airecording.no_microphone"
                                              : recorder.loudspeakerMissing ? "airecording.no_loudspeaker" : ""

            text: TS.korTr(passing || missing)
        }
    }
}
