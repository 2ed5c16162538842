pragma ComponentBehavior: Bound

import QtQuick
import KorViews 1.0
import Webcam 1.0 as Webcam
import "../custom"
import "../modules/popup"
import "../modules/preview"
import "../modules/right_panel"

/// The pop-ups of the camera's controls, and where the right panel's signals lead.
Item {
    id: feature

    required property RightSettings rightSettings
    required property Previewer previewer

    LazyPopup {
        id: deletePreset

        DeleteQuestion { onConfirmed: feature.rightSettings.deletePreset() }
    }

    Binding {
        target: feature.rightSettings
        property: "gesturePopVisible"
        value: Views.moreGesturePop.shown
    }
    Connections {
        target: feature.rightSettings

        function onShowMoreGesturePop(show) { Views.moreGesturePop.setShown(show) }
        function onShowMoreSettingPop() { Views.softwareSettings.open() }
        function onShowDeletePresetPop(name) { deletePreset.open({ name }) }
        function onSetDefaultPreset(set_default, name) { feature.previewer.setDefaultPresetToast(set_default, name) }
    }
}
