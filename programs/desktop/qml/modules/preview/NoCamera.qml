import KorTS 1.0

/// What stands in the place of the picture while no camera is connected.
MaskWords {
    y: 120
    title: TS.korTr("video_scree_nodected")
    titleFont { pixelSize: 22; bold: false }
    description: TS.korTr("all_device_type_new")
}
