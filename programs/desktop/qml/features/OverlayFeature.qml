import QtQuick
import KorTS 1.0
import Webcam 1.0 as Webcam
import "../modules/preview"
import "../modules/right_panel"

/// The notices of the overlays, and the signals that concern them.
Item {
    id: feature

    required property Previewer previewer
    required property RightSettings rightSettings

    function tell(text) {
        previewer.notify(text, 3000)
    }

    Connections {
        target: Webcam.OverlayZeruzezera

        function onOverlayMediaPathExceeded() { feature.tell(TS.korTr("add_media_overlay_failed")) }
        function onOverlayVideoResolutionExceeded() { feature.tell(TS.korTr("add_video_res_overlay_failed")) }
        function onOverlayVideoFileSizeExceeded() { feature.tell(TS.korTr("add_video_size_overlay_failed")) }
        function onOverlayVideoFrameRateExceeded() { feature.tell(TS.korTr("add_video_frame_overlay_failed")) }
        function onOverlayVideoDecodableExceeded() { feature.tell(TS.korTr("add_media_overlay_failed")) }
        function onOverlayImageResolutionExceeded() { feature.tell(TS.korTr("add_image_res_overlay_failed")) }
        function onOverlayImageFileSizeExceeded() { feature.tell(TS.korTr("add_image_size_overlay_failed")) }
        function onOverlayImageDecodableExceeded() { feature.tell(TS.korTr("add_media_overlay_failed")) }
    }
    Connections {
        target: Webcam.ColorPicker

        function onOverlayColorPicked(color) { Webcam.OverlayEditor.applyStyle({ textColor: color }) }
    }
    Connections {
        target: feature.rightSettings

        function onOverlaysCleared(count) { feature.tell(TS.korTr("overlay_clear_%1_toast").arg(count)) }
    }
}
