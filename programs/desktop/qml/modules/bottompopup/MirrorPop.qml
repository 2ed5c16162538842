import QtQuick
import KorTS 1.0
import Webcam 1.0
import "../camera"

/// The switches that mirror the picture.
BarPopup {
    id: popup

    readonly property CameraKorva camera: Zeruzezera.camera

    width: 200

    contentItem: Column {
        MenuSwitch {
            text: TS.korTr("right_other_h")
            checked: popup.camera?.mirrorChecked ?? false
            onToggle: popup.camera.mirrorChecked = !checked
        }
        MenuSwitch {
            visible: popup.camera?.supportMirrorvertically ?? false
            text: TS.korTr("right_other_v")
            checked: popup.camera?.verticallyMirrorChecked ?? false
            onToggle: popup.camera.verticallyMirrorChecked = !checked
        }
    }
}
