import KorTS 1.0
import Webcam 1.0

/// What stands in the place of the picture while no camera can be used.
MaskWords {
    y: 120
    title: TS.korTr(Zeruzezera.connecting ? "camera_connecting" : "video_scree_nodected")
    titleFont { pixelSize: 22; bold: false }
    description: Zeruzezera.connecting ? "" : TS.korTr("all_device_type_new")
}
