import QtMultimedia
import QtQuick
import KorUI 1.0
import Webcam 1.0 as Webcam
import "../controls"
import "../main_window/overlay"

/// The live picture, as large as its place allows, with what is drawn over it; else the reason why there is none.
Item {
    id: area

    /// The entrance is over; it plays once.
    property bool coldStartPlayed: false

    readonly property Webcam.CameraKorva camera: Webcam.Zeruzezera.camera
    readonly property bool previewing: Webcam.Previewer.previewing
    readonly property bool opening: Webcam.Previewer.state === Webcam.PreviewRecordEnums.PreviewState.PreviewNull
    /// While only another program has the picture, the user still chooses here whom the camera follows.
    readonly property bool choosingBlind: camera !== null && camera.selectingPerson && !camera.autoTrackingMode
                                          && !previewing
    /// The camera works and can be turned, but its picture can't be shown here.
    readonly property bool pictureWithheld: {
        switch (Webcam.Previewer.state) {
        case Webcam.PreviewRecordEnums.PreviewState.PreviewOccupied:
        case Webcam.PreviewRecordEnums.PreviewState.PreviewVirtualStreamOccupied:
        case Webcam.PreviewRecordEnums.PreviewState.PreviewVirtualStreamNotSupport:
            return true
        }
        return false
    }

    function tellGuide() {
        if (width > 0 && height > 0)
            Webcam.BeginnerGuide.setPreviewerSize(width, height)
    }

    component ForDevelopers: Text {
        color: KorUI.white100
        style: Text.Outline
        styleColor: KorUI.black30
        font { family: KorUI.fontFamily; pixelSize: 18; bold: true }
    }

    objectName: "defCamera"
    clip: true
    onWidthChanged: tellGuide()
    onHeightChanged: tellGuide()

    VideoOutput {
        id: picture
        anchors.fill: parent
        visible: area.coldStartPlayed
        opacity: area.previewing ? 1 : 0

        Behavior on opacity {
            NumberAnimation { duration: KorUI.durationAnimationSlow; easing.type: Easing.OutCubic }
        }
    }
    Binding {
        target: Webcam.Previewer
        property: "videoSurface"
        value: Webcam.Zeruzezera.mainWindowState === Webcam.Zeruzezera.Away ? null : picture.videoSink
    }

    // The picture's rectangle; without a picture, the one that it will have.
    Item {
        id: content

        readonly property real aspect: area.previewing && picture.sourceRect.height > 0
                                       ? picture.sourceRect.width / picture.sourceRect.height
                                       : Webcam.Previewer.isVerticalResolution ? 9 / 16 : 16 / 9

        objectName: "pictureContent"
        anchors.centerIn: parent
        width: Math.min(area.width, area.height * aspect)
        height: width / aspect
        visible: area.coldStartPlayed && area.camera !== null

        Rectangle {
            anchors.fill: parent
            visible: area.opening || area.choosingBlind
            color: "#080808"
        }
        OpeningSign {
            anchors.centerIn: parent
            visible: area.opening
        }
        HdrMark {
            x: 18
            y: 18
            visible: area.previewing && Webcam.ImageParamZeruzezera.hdrChecked
            working: Webcam.Previewer.enableHDR
        }
        PtzInput {
            anchors.fill: parent
            visible: (area.previewing || area.pictureWithheld) && !pipette.visible
        }
        ForDevelopers {
            anchors { right: parent.right; rightMargin: 40; top: parent.top; topMargin: 18 }
            visible: area.previewing && Webcam.Previewer.isVirtual && Webcam.Zeruzezera.enableDev
            text: Webcam.Previewer.algFps
        }
        ForDevelopers {
            objectName: "debugInfo"
            anchors { left: parent.left; leftMargin: 18; bottom: parent.bottom; bottomMargin: 18 }
            visible: Webcam.Develop.showUI
            text: `${Webcam.Previewer.curFormat} ${Webcam.Previewer.isVirtual ? "virtual" : "own"}, `
                  + `state ${Webcam.Previewer.state}, mode ${area.camera?.videoMode}`
        }
        DiagnosticRects {
            anchors.fill: parent
            rects: area.camera?.drawRects ?? []
        }
    }

    PreviewMask {
        anchors.fill: parent
        visible: !area.previewing && (area.camera === null || !(area.opening || area.choosingBlind))
        entranceOver: area.coldStartPlayed
        noticesEnd: notices.height > 0 ? notices.y + notices.height : 0
    }
    WhiteboardScan { anchors.fill: content }
    OverlayEditorLayer {
        anchors.fill: parent
        z: 1
        visible: area.coldStartPlayed && area.previewing && Webcam.Previewer.isVirtual
                 && area.camera?.privacyModeChecked === false && !Webcam.VirtualZeruzezera.enableManualColorPicking
        contentX: content.x
        contentY: content.y
        contentW: content.width
        contentH: content.height
    }
    PersonRects {
        anchors.fill: content
        z: 2
        visible: content.visible
        camera: area.camera
        silhouettes: !area.previewing
    }
    Pipette {
        id: pipette
        anchors.fill: content
        z: 2.5
    }
    PreviewNotices {
        id: notices
        y: 40
        z: 3
        width: parent.width
    }
    Loader {
        anchors.fill: parent
        z: 1000
        active: !area.coldStartPlayed
        sourceComponent: Entrance {
            // Later, since this ends the entrance's own life.
            onFinished: Qt.callLater(() => area.coldStartPlayed = true)  // qmllint disable type
        }
    }
}
