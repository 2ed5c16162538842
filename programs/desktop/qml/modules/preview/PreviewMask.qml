import QtQuick
import KorTS 1.0
import KorUI 1.0
import Webcam 1.0 as Webcam
import "../../custom"

/// Covers the preview area while there is no picture, and says why.
Item {
    id: mask

    /// Until then the entrance lies over it, and it loads no picture.
    property bool entranceOver: false
    /// Where the notices that lie over it end.
    property real noticesEnd: 0
    /// Words that have made way stay there: no button moves away under the user's pointer when a notice goes.
    property real cleared: 0
    readonly property bool restarting: Webcam.Zeruzezera.restarting
    readonly property Webcam.CameraKorva camera: Webcam.Zeruzezera.camera
    readonly property url backdrop: {
        if (camera)
            return KorUI.isLightMode ? camera.pictures.lightBackdrop : camera.pictures.darkBackdrop
        return `qrc:/image/images/background/background_no_connect${KorUI.isLightMode ? "_light" : ""}.png`
    }

    /// The place of words that the notices don't cover.
    function uncovered(place: real): real { return Math.max(place, cleared + 16) }

    onNoticesEndChanged: cleared = Math.max(cleared, noticesEnd)

    onVisibleChanged: {
        if (visible)
            cleared = noticesEnd
        else if (camera)
            Webcam.Zeruzezera.endRestart()  // Then the camera is back, or never went.
    }

    Image {
        anchors.fill: parent
        source: mask.entranceOver ? mask.backdrop : ""
        fillMode: Image.PreserveAspectCrop
        asynchronous: !mask.visible  // A change of the camera needn't wait for what its picture will cover.
        // The software renderer has no layer effects, and would draw nothing.
        layer.enabled: mask.camera !== null && GraphicsInfo.api !== GraphicsInfo.Software
        layer.effect: RoundMask {}
    }
    NoCamera {
        y: mask.uncovered(120)
        visible: mask.entranceOver && !mask.camera && !mask.restarting
    }
    MaskWords {
        readonly property string reason: Webcam.Previewer.previewStreamMainDesc
        readonly property string programs: Webcam.Previewer.previewStreamUseDescArg.split(",").join(", ")
        readonly property string use: Webcam.Previewer.previewStreamUseDesc
        readonly property bool promisesTooMuch: use === "select_third_app_stream_video"
                                                && Webcam.VirtualCamInstall.whyUnseen !== ""
        readonly property string line: TS.korTr(promisesTooMuch ? "ostrel1_select_third_app_stream_video" : use)
                                         .replace("%1", () => programs)
        /// The programs that have the camera aren't always known; the way out is.
        readonly property string wayOut: reason === "video_screen_occupy" ? TS.korTr("camera_occupied_tip") : ""

        y: mask.uncovered(80)
        visible: mask.entranceOver && mask.camera !== null && !mask.restarting
        title: TS.korTr(reason)
        description: line + (line && wayOut && "\n") + wayOut

        CustomButton {
            anchors.horizontalCenter: parent.horizontalCenter
            height: 36
            visible: Webcam.Previewer.streamFailed
            text: TS.korTr("preview_retry")
            textPadding: 24
            bgRadius: 10
            bgColor: KorUI.brandGreen
            bgColorHover: KorUI.brandHover
            onClicked: Webcam.Previewer.openPreviewByUser()
        }
    }
    MaskWords {
        y: mask.uncovered(94)
        spacing: 24
        visible: mask.restarting
        title: TS.korTr("device_connecting_wait_patiently")

        Image {
            anchors.horizontalCenter: parent.horizontalCenter
            width: 262
            height: 20
            source: KorUI.isLightMode ? "qrc:/image/images/connect_white.png" : "qrc:/image/images/connect.png"

            AnimatedImage {
                anchors.centerIn: parent
                width: 60
                height: 12
                source: mask.restarting ? "qrc:/image/images/connect_spot.gif" : ""
            }
        }
    }
}
