pragma ComponentBehavior: Bound

import QtQuick
import KorIcon 1.0
import KorTS 1.0
import KorUI 1.0
import KorViews 1.0
import Webcam 1.0 as Webcam
import "../../custom"

/// The short notices over the picture, one under the other.
Column {
    id: notices

    readonly property Webcam.CameraKorva camera: Webcam.Zeruzezera.camera

    function showAboutStream(keys) {
        Views.notify(keys, { subject: "stream" })
    }
    function showSaved(key) {
        saved.show = false  // Its time begins anew.
        saved.folder = Webcam.Previewer.toastDesc
        saved.key = key
        saved.show = true
    }

    /// What C++ tells by a key alone.
    function tell(key) {
        const isGoodNews = key === "save_preset_%1name" || key === "remote_control_disconnected"
        Views.notify(key, { kind: isGoodNews ? "success" : "warning" })
    }

    component Words: Notice {
        anchors.horizontalCenter: parent?.horizontalCenter
        maxTextWidth: parent?.width > 0 ? Math.min(600, parent.width - 10) : 600
    }

    visible: !Views.welcoming

    Connections {
        target: Webcam.Previewer

        function onRecordFinished() {
            notices.showSaved(Webcam.Previewer.recordingStutters ? "recording_stutters_%1" : "video_record_to")
        }
        function onCaptureFinished(success) {
            if (success)
                notices.showSaved("video_screen_to")
            else
                Views.notify("video_screen_error", { kind: "failure" })
        }
        function onUltraHdChosen() {
            const overlays = Webcam.OverlayViewModel
            if (Webcam.BeautyInfo.selectId >= 0 || Webcam.BeautyTemplateInfo.selectId >= 0
                    || (overlays.enabled && overlays.overlayAvailable && overlays.overlayCount > 0))
                Views.notify("4k_effects_suspended")
        }
        function onHorizontalCorrectionCloseToast() { Views.notify("4k_hc_suspended") }
        function onIs4kChanged() {
            if (Webcam.Previewer.is4k)
                return
            Views.dismiss("4k_effects_suspended")
            Views.dismiss("4k_hc_suspended")
        }
        function onVertical4k30SupportAudioMode(keys) { notices.showAboutStream(keys) }
        function onCloseHighFrameToast(rate) { Views.notify("stop_high_frame_first", { value: rate, subject: "stream" }) }
        function onHdrUnavailable() { notices.showAboutStream("hdr_not_at_60") }
        function onStreamLocked() { notices.showAboutStream("stream_is_locked") }
    }
    Connections {
        target: Webcam.Zeruzezera

        function onShowToast(toast) { notices.tell(toast) }
    }
    Connections {
        target: Webcam.AudioZeruzezera

        function onAudioInputFound() { Views.dismiss("microphone_replaced") }
    }
    Connections {
        target: Webcam.PresetSceneManager

        function onIncomplete(parts) {
            Views.notify("preset_incomplete_%1", { value: parts.map(part => TS.korTr(part)).join(", ") })
        }
    }
    Connections {
        target: notices.camera

        function onShowToast(toast) { notices.tell(toast) }
        function onShowHorizontalCorrectionErrorToast() { notices.showAboutStream("horizontal_correction_error_title") }
    }

    // Those that can be clicked come first, so that no other moves them.
    CustomToastEnter {
        objectName: "privacyKeptNotice"
        anchors.horizontalCenter: parent.horizontalCenter
        textTopMargin: 12
        textBottomMargin: 12
        radius: KorUI.radiusStandard
        show: Webcam.VirtualZeruzezera.privacyKept
        lasting: true
        text: TS.korTr("privacy_kept")
        popText: notices.camera && Webcam.VirtualCamInstall.supportVirtualCamera ? TS.korTr("privacy_kept_end") : ""
        onClicked: Webcam.Zeruzezera.cameraRequested(Webcam.Zeruzezera.cameraIdx)
    }
    CustomToastEnter {
        id: saved

        property string key
        property string folder

        objectName: "savedNotice"
        anchors.horizontalCenter: parent.horizontalCenter
        textTopMargin: 12
        textBottomMargin: 12
        radius: KorUI.radiusStandard
        timeoutMs: key === "recording_stutters_%1" ? 12000 : 5000  // There is more to read.
        text: TS.korTr(key).replace("%1", () => "\u200E" + folder)  // Between Arabic words its slashes stay in place.
        // A recording also ends while only the tray tells of it.
        lasting: Views.coveringPopups > 0 || Webcam.Zeruzezera.mainWindowState !== Webcam.Zeruzezera.Shown
        popText: TS.korTr("video_audio_open")
        onClicked: Webcam.Previewer.showFolder(folder)

        MouseArea {
            anchors.fill: parent
            cursorShape: Qt.PointingHandCursor
            onClicked: saved.clicked()
        }
    }
    Words {
        show: notices.camera !== null && Webcam.Previewer.effectsSeen && !Webcam.VirtualCamInstall.supportVirtualCamera
        lasting: true
        text: TS.korTr("virtual_version_lower_content")
    }
    Words {
        readonly property bool nobody: notices.camera?.trackNoFaceHint ?? false

        show: nobody || (notices.camera?.selectingPerson ?? false)
        lasting: true
        text: TS.korTr(nobody ? "track_no_face_detected" : "track_select_target")
        kind: nobody ? "warning" : "hint"
    }
    Words {
        show: Webcam.Zeruzezera.connecting && Webcam.Previewer.previewing
        lasting: true
        text: TS.korTr("camera_connecting")
        kind: "hint"
        pic: KorIcon.iconCamera
    }
    Repeater {
        model: Views.notices

        Words {
            required property string keys
            required property string value
            required property int milliseconds
            required property string subject
            required kind

            text: keys.split(", ").map(key => TS.korTr(key)).join(", ").replace("%1", () => value)
            timeoutMs: milliseconds
            // Its time begins when it can be read.
            lasting: milliseconds === 0 || Views.coveringPopups > 0 || Views.welcoming
            show: true
            onShowChanged: if (!show) Views.dismiss(subject)
        }
    }
}
