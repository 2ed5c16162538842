pragma ComponentBehavior: Bound

import QtQuick
import KorIcon 1.0
import KorTS 1.0
import KorUI 1.0
import Webcam 1.0 as Webcam
import "../../custom"

/// The short notices over the picture, one under the other.
Column {
    id: notices

    readonly property Webcam.CameraKorva camera: Webcam.Zeruzezera.camera

    /// Shows a translated text for 5 s or for so many milliseconds; with 0 until it is dismissed. It takes the place
    /// of the notice with the same `subject`, which is the text itself unless one is given.
    function show(text, milliseconds, subject) {
        dismiss(subject ?? text)
        shown.append({ words: text, milliseconds: milliseconds ?? 5000, subject: subject ?? text })
    }
    function dismiss(subject) {
        for (let i = shown.count - 1; i >= 0; --i) {
            if (shown.get(i).subject === subject)
                shown.remove(i)
        }
    }
    /// One key, or several with commas between them.
    function showAboutStream(keys) {
        show(keys.split(", ").map(key => TS.korTr(key)).join(", "), undefined, "stream")
    }
    function showSaved(key) {
        saved.show = false  // Its time begins anew.
        saved.folder = Webcam.Previewer.toastDesc
        saved.text = TS.korTr(key).arg(saved.folder)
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
                notices.show(Webcam.Previewer.toastDesc)
        }
        function onHorizontalCorrectionCloseToast() { notices.showAboutStream("4k_hc_suspended") }
        function onVertical4k30SupportAudioMode(keys) { notices.showAboutStream(keys) }
        function onStreamLocked() { notices.showAboutStream("stream_is_locked") }
    }
    Connections {
        target: Webcam.Zeruzezera

        function onShowToast(toast) { notices.show(TS.korTr(toast)) }
    }
    Connections {
        target: notices.camera

        function onShowToast(toast) { notices.show(TS.korTr(toast)) }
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
    CustomToastEnter {
        id: saved

        property string folder

        objectName: "savedNotice"
        anchors.horizontalCenter: parent.horizontalCenter
        textTopMargin: 12
        textBottomMargin: 12
        radius: KorUI.radiusStandard
        popText: TS.korTr("video_audio_open")
        onClicked: Webcam.Previewer.showFolder(folder)

        MouseArea {
            anchors.fill: parent
            cursorShape: Qt.PointingHandCursor
            onClicked: saved.clicked()
        }
    }
    Repeater {
        model: ListModel { id: shown }

        Notice {
            required property string words
            required property int milliseconds
            required property string subject

            text: words
            timeoutMs: milliseconds
            lasting: milliseconds === 0
            show: true
            onShowChanged: if (!show) notices.dismiss(subject)
        }
    }
}
