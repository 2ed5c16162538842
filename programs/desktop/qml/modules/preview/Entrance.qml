import QtQuick
import KorUI 1.0
import Webcam 1.0 as Webcam

/// The film with which the window opens.
Rectangle {
    id: entrance

    readonly property int titleFrame: 40

    /// Comes also when the film can't be played, since the window waits for it.
    signal finished()

    color: KorUI.bgUnconnected

    AnimatedImage {
        id: film

        readonly property bool over: status === Image.Error || (status === Image.Ready && currentFrame >= frameCount - 1)

        anchors.fill: parent
        source: `qrc:/image/images/background/start_background_${KorUI.isLightMode ? "light" : "black"}.webp`
        fillMode: Image.PreserveAspectCrop
        asynchronous: true
        cache: false
        onOverChanged: if (over) entrance.finished()
        Component.onCompleted: if (over) entrance.finished()
    }
    NoCamera {
        visible: Webcam.Zeruzezera.camera === null && film.currentFrame >= entrance.titleFrame
    }
}
