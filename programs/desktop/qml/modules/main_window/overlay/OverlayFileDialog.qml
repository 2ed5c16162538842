import Qt.labs.platform as Platform
import KorTS 1.0

/// Asks for the file of a picture or a video.
Platform.FileDialog {
    property bool forVideo: false

    title: TS.korTr(forVideo ? "video" : "image")
    folder: Platform.StandardPaths.writableLocation(Platform.StandardPaths.HomeLocation)
    nameFilters: [title + (forVideo ? " (*.mp4 *.mov *.avi)" : " (*.png *.jpg *.jpeg *.gif)")]
}
