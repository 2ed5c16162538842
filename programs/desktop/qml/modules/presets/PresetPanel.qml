pragma ComponentBehavior: Bound

import QtQuick
import QtQuick.Layouts
import KorIcon 1.0
import KorTS 1.0
import KorUI 1.0
import KorViews 1.0
import Webcam 1.0 as Webcam
import "../../custom"

/// The active camera's presets in rows of four: the default one first, then from the newest to the oldest.
Column {
    id: panel

    readonly property Webcam.CameraKorva camera: Webcam.Zeruzezera.camera
    readonly property int count: Webcam.PresetSceneManager.presetSceneCount
    readonly property int columns: 4
    readonly property int shownRows: Webcam.Settings.presetExpand ? Math.ceil(count / columns) : 1
    /// The preset that was clicked during the lock-out, and has its turn after it; -1 for none.
    property int next: -1

    function choose(id) {
        if (camera.privacyModeChecked)
            return Views.exitprivacyMsg.guard("PTZ_Preset", () => Webcam.PresetSceneManager.use(id))
        const before = Webcam.PresetSceneManager.getSelectId()
        Webcam.PresetSceneManager.use(id)
        if (!Webcam.PresetSceneManager.isFilterEqual(before, id))
            lockOut.restart()
    }

    enabled: camera !== null
    bottomPadding: count > 0 && count <= columns ? 22 : 0
    onCameraChanged: {
        lockOut.stop()
        next = -1
    }

    RowLayout {
        width: parent.width
        height: 48
        spacing: 4

        CustomText {
            Layout.maximumWidth: panel.width - 56
            text: TS.korTr("preset_scene")
            font { pixelSize: 14; weight: Font.Medium }
            truncatedToolTipEnabled: true
        }
        HelpMark {
            Layout.preferredWidth: 14
            help: TS.korTr("new_preset_scene_tooltip")
        }
        Item { Layout.fillWidth: true }
        IconButton {
            objectName: "addPreset"
            Layout.rightMargin: -6
            text: TS.korTr("add_preset")
            glyph: KorIcon.iconAdd
            glyphSize: 18
            hasToolTip: panel.count < 10
            opacity: hasToolTip ? 1 : 0.35
            hoverEnabled: hasToolTip
            onClicked: panel.camera.privacyModeChecked ? panel.camera.showToast("privacy_mode_add_preset")
                                                       : Webcam.PresetSceneManager.add()
        }
    }

    Item {
        width: parent.width
        height: panel.shownRows * (69 + 12) - 12
        visible: panel.count > 0

        LazyPopup {
            id: menu
            secondary: false

            PresetMenu {}
        }
        // The tiles are disabled then, and lie over all else here.
        TapHandler {
            enabled: lockOut.running
            onTapped: {
                const tile = parent.childAt(point.position.x, point.position.y) as PresetTile
                if (tile && point.position.y < tile.y + tile.width)  // On its picture.
                    panel.next = tile.dataSelected ? -1 : tile.dataId
            }
        }
        Repeater {
            model: Webcam.PresetSceneProxyModel

            PresetTile {
                id: tile
                required property int index
                readonly property int place: dataDefault ? 0 : index + (index < Webcam.PresetSceneProxyModel.defaultRow)

                x: KorUI.mirroredX(Math.round(place % panel.columns * (panel.width - width) / (panel.columns - 1)),
                                   width, panel.width)
                y: Math.floor(place / panel.columns) * (height + 12)
                visible: place < panel.shownRows * panel.columns
                enabled: !lockOut.running
                awaited: dataId === panel.next
                hasMenu: menu.shown && menu.item.tile === tile
                onChosen: panel.choose(dataId)
                onMenuWanted: menu.open({ tile })
            }
        }
    }

    CustomButton {
        anchors.horizontalCenter: parent.horizontalCenter
        height: 36
        visible: panel.count > panel.columns
        text: Webcam.Settings.presetExpand ? TS.korTr("image_collapse") : TS.korTr("image_expand")
        font.pixelSize: 12
        txtColor: KorUI.text03
        txtColorHover: KorUI.text01
        onClicked: Webcam.Settings.presetExpand = !Webcam.Settings.presetExpand
    }

    // A change of filter takes the camera a while.
    Timer {
        id: lockOut
        interval: 1800
        onTriggered: {
            const id = panel.next
            panel.next = -1
            if (id >= 0)
                panel.choose(id)
        }
    }
}
