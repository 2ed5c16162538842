import QtMultimedia
import QtQuick
import KorTS 1.0
import KorUI 1.0
import Webcam 1.0
import "../../custom"

/// What a photo mark would show. It gets frames only while it can be seen.
Rectangle {
    readonly property bool live: visible && Window.visibility !== Window.Hidden

    implicitHeight: Math.round(width * 9 / 16)
    color: KorUI.bgUnconnected
    onLiveChanged: AiRecordSurface.videoSurface = live ? picture.videoSink : null

    VideoOutput {
        id: picture
        anchors.fill: parent
        visible: Previewer.previewing  // It keeps the last frame.
    }
    CustomText {
        anchors { fill: parent; margins: 16 }
        visible: !Previewer.previewing
        text: TS.korTr(Zeruzezera.camera ? "airecording.preview_off" : "video_scree_nodected")
        wrapMode: Text.Wrap
        colorNormal: KorUI.text03
    }
}
