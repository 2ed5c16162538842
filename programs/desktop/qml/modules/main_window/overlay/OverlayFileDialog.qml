import Qt.labs.platform as Platform
import KorTS 1.0

/// Asks for the file of a picture or a video.
Platform.FileDialog {
    property bool forVideo: false

    title: TS.korTr("Please select a file")
    folder: Platform.StandardPaths.writableLocation(Platform.StandardPaths.HomeLocation)
    nameFilters: [forVideo ? "Video Files (*.mp4 *.mov *.avi)" : "Image Files (*.png *.jpg *.jpeg *.gif)"]
}
