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

    component Notice: CustomTimeliness {
        anchors.horizontalCenter: parent?.horizontalCenter
        pic: KorIcon.iconJingshizhuangtai
        Accessible.role: Accessible.AlertMessage
        Accessible.name: text
    }

    Connections {
        target: Webcam.Previewer

        function onRecordFinished() { notices.showSaved("video_record_to") }
        function onCaptureFinished(success) {
            if (success)
                notices.showSaved("video_screen_to")
            else
                Views.notify("video_screen_error")
        }
        function onHorizontalCorrectionCloseToast() { notices.showAboutStream("4k_hc_suspended") }
        function onVertical4k30SupportAudioMode(keys) { notices.showAboutStream(keys) }
        function onCloseHighFrameToast(rate) { Views.notify("stop_high_frame_first", { value: rate, subject: "stream" }) }
        function onHdrUnavailable() { notices.showAboutStream(Webcam.Previewer.toastDesc) }
        function onStreamLocked() { notices.showAboutStream("stream_is_locked") }
    }
    Connections {
        target: Webcam.Zeruzezera

        function onShowToast(toast) { Views.notify(toast) }
    }
    Connections {
        target: Webcam.PresetSceneManager

        function onIncomplete(parts) {
            Views.notify("preset_incomplete_%1", { value: parts.map(part => TS.korTr(part)).join(", ") })
        }
    }
    Connections {
        target: notices.camera

        function onShowToast(toast) { Views.notify(toast) }
        function onShowHorizontalCorrectionErrorToast() { notices.showAboutStream("horizontal_correction_error_title") }
    }

    Notice {
        readonly property bool nobody: notices.camera?.trackNoFaceHint ?? false

        show: nobody || (notices.camera?.selectingPerson ?? false)
        lasting: true
        text: TS.korTr(nobody ? "track_no_face_detected" : "track_select_target")
        pic: nobody ? KorIcon.iconJingshizhuangtai : KorIcon.iconDianjitishi
        colorIcon: nobody ? KorUI.warning : KorUI.brandText
    }
    Notice {
        show: Webcam.Zeruzezera.connecting && Webcam.Previewer.previewing
        lasting: true
        text: TS.korTr("camera_connecting")
        pic: KorIcon.iconCamera
        colorIcon: KorUI.brandText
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
        text: TS.korTr(key).replace("%1", () => folder)
        popText: TS.korTr("video_audio_open")
        onClicked: Webcam.Previewer.showFolder(folder)

        MouseArea {
            anchors.fill: parent
            cursorShape: Qt.PointingHandCursor
            onClicked: saved.clicked()
        }
    }
    Repeater {
        model: Views.notices

        Notice {
            required property string keys
            required property string value
            required property int milliseconds
            required property string subject

            text: keys.split(", ").map(key => TS.korTr(key)).join(", ").replace("%1", () => value)
            timeoutMs: milliseconds
            lasting: milliseconds === 0
            show: true
            onShowChanged: if (!show) Views.dismiss(subject)
        }
    }
}
