import QtQuick
import Webcam 1.0
import "../custom"
import "../modules/popup"

/// The pop-ups of the camera's controls.
Item {
    LazyPopup {
        name: "deletePreset"

        DeleteQuestion {
            property int presetId

            onConfirmed: PresetSceneManager.del(presetId)
        }
    }
}
