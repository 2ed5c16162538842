import QtQuick
import KorIcon 1.0
import KorTS 1.0
import KorUI 1.0
import KorViews 1.0
import Webcam 1.0 as Webcam
import "../../custom"
import "../../def"
import "../virtual_camera"

/// The active camera with its picture, the choice of another, and the buttons for its pop-ups and settings.
Item {
    id: bar

    readonly property Webcam.CameraKorva camera: Webcam.Zeruzezera.camera

    /// Opens and closes a pop-up, and is highlighted while that shows.
    component Opener: IconButton {
        /// The press that begins a click has already closed the pop-up, so its state counts from before.
        property bool closes: false

        signal wanted(bool show)

        width: 22
        height: 22
        radius: 6
        enabled: Webcam.Zeruzezera.camera !== null
        onHighlightedChanged: justClosed.running = !highlighted
        onPressed: closes = highlighted || justClosed.running
        onClicked: wanted(!closes)

        Timer {
            id: justClosed
            interval: 1
        }
    }

    implicitHeight: 92
    onVisibleChanged: selector.close()

    EffectChoices { id: effects }
    Image {
        id: picture
        anchors { left: parent.left; leftMargin: 16; verticalCenter: parent.verticalCenter }
        width: 60
        height: 60
        source: bar.camera ? Webcam.Zeruzezera.getCameraImage(bar.camera.GetCameraType()) : ""
        fillMode: Image.PreserveAspectFit
        mipmap: true
    }
    DefCameraCombo {
        id: selector
        anchors { left: picture.right; leftMargin: 8; top: picture.top; topMargin: 2 }
        onSelectIndex: index => Webcam.Zeruzezera.cameraRequested(index)
    }
    Row {
        anchors { left: selector.left; leftMargin: 1; top: selector.bottom; topMargin: 4 }
        spacing: 8

        Opener {
            objectName: "virtualCameraButton"
            visible: Webcam.VirtualCamInstall.supportVirtualCamera
            text: TS.korTr("virtual_camera")
            glyph: KorIcon.iconAVirtualcameraBold
            highlighted: Views.virtualCameraPop.shown
            lit: Webcam.Previewer.isVirtual
            onWanted: show => Views.virtualCameraPop.setShown(show && !effects.showVirtualCameraMessageBox())
        }
        Opener {
            text: TS.korTr("right_more_gesture")
            glyph: KorIcon.iconHand
            highlighted: Views.moreGesturePop.shown
            lit: bar.camera?.enableAllGestures ?? false
            onWanted: show => Views.moreGesturePop.setShown(show)
        }
        Opener {
            objectName: "remoteButton"
            text: TS.korTr("mobile_remote_control")
            glyph: KorIcon.iconARemotecontrol
            highlighted: Views.qrCodeDialog.shown
            lit: Webcam.RemoteControl.webControl
            onWanted: show => {
                if (show && !Webcam.RemoteControl.showRemoteQRCode())
                    Views.firewallAllowPop.open()
                else
                    Views.qrCodeDialog.setShown(show)
            }
        }
    }
    IconButton {
        anchors { right: parent.right; rightMargin: 14; verticalCenter: parent.verticalCenter }
        enabled: bar.camera !== null
        text: TS.korTr("setting")
        glyph: KorIcon.iconSetting
        glyphSize: 18
        onClicked: Views.softwareSettings.open()

        Rectangle {
            anchors { top: parent.top; right: parent.right; margins: 3 }
            width: 4
            height: 4
            radius: 2
            visible: Webcam.Zeruzezera.showRedDot || Webcam.AppUpgradeTask.state === Webcam.AppUpgradeTask.FoundNew
            color: KorUI.error
        }
    }
    Divider { anchors.bottom: parent.bottom }
}
