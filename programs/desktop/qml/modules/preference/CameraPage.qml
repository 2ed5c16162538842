import QtQuick
import KorTS 1.0
import KorUI 1.0
import Webcam 1.0
import "../../custom"

/// A page of the preferences about the active camera: its sections one under the other, or a word that none can be used.
PreferencePage {
    id: page

    readonly property CameraKorva camera: Zeruzezera.camera

    groupsVisible: camera !== null

    CustomText {
        parent: page
        width: page.width
        height: page.height
        visible: page.camera === null
        text: TS.korTr(Zeruzezera.connecting ? "camera_connecting" : "no_camera_connected")
        font.pixelSize: 14
        colorNormal: KorUI.text03
    }
}
