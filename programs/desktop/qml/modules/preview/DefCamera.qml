import QtMultimedia
import QtQuick
import KorTS 1.0
import KorUI 1.0
import Webcam 1.0

/// The live picture, as large as its place allows; else the reason why there is none.
Item {
    id: root

    readonly property bool previewing: Previewer.state === PreviewRecordEnums.PreviewState.Previewing
    readonly property bool opening: Previewer.state === PreviewRecordEnums.PreviewState.PreviewNull

    VideoOutput {
        id: picture
        anchors.fill: parent
        opacity: root.previewing ? 1 : 0

        Behavior on opacity {
            NumberAnimation { duration: KorUI.durationAnimationSlow; easing.type: Easing.OutCubic }
        }
    }

    Binding {
        target: Previewer
        property: "videoSurface"
        value: Zeruzezera.curUIMode === Zeruzezera.MainWindow ? picture.videoSink : null
    }

    Column {
        visible: Zeruzezera.camera && !root.previewing
        anchors { left: parent.left; right: parent.right; verticalCenter: parent.verticalCenter; margins: 80 }
        spacing: 12

        Text {
            width: parent.width
            horizontalAlignment: Text.AlignHCenter
            wrapMode: Text.WordWrap
            color: KorUI.text01
            font { family: KorUI.fontFamily; pixelSize: 16; bold: true }
            text: TS.korTr(root.opening ? "preview_open" : Previewer.previewStreamMainDesc)
        }
        Text {
            width: parent.width
            horizontalAlignment: Text.AlignHCenter
            wrapMode: Text.WordWrap
            color: KorUI.text03
            font { family: KorUI.fontFamily; pixelSize: 14 }
            text: {
                const text = TS.korTr(Previewer.previewStreamUseDesc)
                return Previewer.previewStreamUseDescArg ? text.arg(Previewer.previewStreamUseDescArg) : text
            }
        }
    }
}
