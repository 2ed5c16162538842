import QtQuick
import KorViews 1.0
import Webcam 1.0 as Webcam

/// The notices of the overlays, and the signals that concern them.
Item {
    id: feature

    function tell(key) {
        Views.notify(key, { milliseconds: 3000 })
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
        function onOverlayMediaMissing(count) { Views.notify("overlay_files_missing_%1", { value: String(count) }) }
    }
    Connections {
        target: Webcam.ColorPicker

        function onOverlayColorPicked(color) { Webcam.OverlayEditor.applyStyle({ textColor: color }) }
    }
}
