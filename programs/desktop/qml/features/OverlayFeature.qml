import QtQuick
import Webcam 1.0 as Webcam
import "../modules/preview"
import "../modules/right_panel"

/// The notices of the overlays, and the signals that concern them.
Item {
    id: feature

    required property Previewer previewer
    required property RightSettings rightSettings

    function tell(key, value) {
        previewer.notify(key, { value, milliseconds: 3000 })
    }

    Connections {
        target: Webcam.OverlayZeruzezera

        function onOverlayMediaPathExceeded() { feature.tell("add_media_overlay_failed") }
        function onOverlayVideoResolutionExceeded() { feature.tell("add_video_res_overlay_failed") }
        function onOverlayVideoFileSizeExceeded() { feature.tell("add_video_size_overlay_failed") }
        function onOverlayVideoFrameRateExceeded() { feature.tell("add_video_frame_overlay_failed") }
        function onOverlayVideoDecodableExceeded() { feature.tell("add_media_overlay_failed") }
        function onOverlayImageResolutionExceeded() { feature.tell("add_image_res_overlay_failed") }
        function onOverlayImageFileSizeExceeded() { feature.tell("add_image_size_overlay_failed") }
        function onOverlayImageDecodableExceeded() { feature.tell("add_media_overlay_failed") }
    }
    Connections {
        target: Webcam.ColorPicker

        function onOverlayColorPicked(color) { Webcam.OverlayEditor.applyStyle({ textColor: color }) }
    }
    Connections {
        target: feature.rightSettings

        function onOverlaysCleared(count) { feature.tell("overlay_clear_%1_toast", String(count)) }
    }
}
