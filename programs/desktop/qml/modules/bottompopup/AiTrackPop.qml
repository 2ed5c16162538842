import QtQuick
import KorTS 1.0
import Webcam 1.0
import "../../def"
import "../camera"

/// The menu of the tracking button.
BarPopup {
    id: popup

    readonly property CameraKorva camera: Zeruzezera.camera
    readonly property bool gimbal: camera !== null && !camera.isHostCamera

    signal selectAiTrackMode()
    signal openVideoSettings()

    width: 248

    contentItem: Column {
        TrackingOptions {
            width: parent.width
            offersKinds: popup.gimbal && !popup.camera?.isOstrel
            onSelectAiTrackMode: popup.selectAiTrackMode()
            onChosen: popup.close()
        }
        MenuDivider { visible: popup.gimbal }
        DropDownEntry {
            width: parent.width
            height: 36
            visible: popup.gimbal
            text: TS.korTr("track_more_setting")
            onClicked: {
                popup.close()
                popup.openVideoSettings()
            }
        }
    }
}
