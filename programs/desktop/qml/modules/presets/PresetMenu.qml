import QtQuick
import QtQuick.Layouts
import KorIcon 1.0
import KorTS 1.0
import KorUI 1.0
import KorViews 1.0
import Webcam 1.0 as Webcam
import "../../custom"

/// What can be done with one preset. It closes a moment after the pointer has left both it and its button, unless the
/// keyboard has opened it.
CustomPopup {
    id: menu

    property PresetTile tile: null

    function toggleDefault() {
        const { dataId, dataName, dataDefault } = tile
        Webcam.PresetSceneManager.setDefault(dataDefault ? -1 : dataId)
        Views.notify(dataDefault ? "unset_default_%1_preset" : "set_default_%1_preset",
                     { kind: "success", value: dataName })
    }

    x: tile ? tile.x + (KorUI.rightToLeft ? 0 : tile.width) - width / 2 : 0
    y: tile ? tile.y + 24 : 0
    padding: 4
    margins: 8
    cusRadius: 8
    dim: false
    onTileChanged: if (!tile) close()
    onAboutToShow: focus = tile?.keyboardOnMenuButton ?? false

    component Entry: CustomSettingsButton {
        id: entry

        Layout.fillWidth: true
        implicitWidth: Math.ceil(words.advanceWidth) + 48
        implicitHeight: 32
        leftMargin: 8
        sapcing: 8
        showInco: true
        picW: 16
        picH: 16
        bgRadius: 6
        bgColorHover: KorUI.block02
        txtColor: KorUI.text01
        iconColor: txtColor

        TextMetrics {
            id: words
            font: entry.font
            text: entry.text
        }
    }

    contentItem: ColumnLayout {
        spacing: 0

        // A menu that the resting pointer opens leaves the keyboard where it is.
        Shortcut {
            sequence: "Escape"
            onActivated: menu.close()
        }
        HoverHandler { id: pointer }
        Timer {
            interval: 300
            running: menu.visible && !menu.focus && !pointer.hovered && !menu.tile?.menuButtonHovered
            onTriggered: menu.close()
        }

        Entry {
            text: TS.korTr("save_current_preset")
            pictext: KorIcon.iconShuaxin
            onClicked: {
                menu.close()
                Webcam.PresetSceneManager.update(menu.tile.dataId)
            }
        }
        Entry {
            text: TS.korTr("rename_preset")
            pictext: KorIcon.iconEdit
            onClicked: {
                menu.close()
                menu.tile.startRenaming()
            }
        }
        Entry {
            id: defaultEntry
            visible: Webcam.Zeruzezera.camera?.supportFirmwarePreset ?? false
            text: menu.tile?.dataDefault ? TS.korTr("unset_default_preset") : TS.korTr("set_default_preset")
            pictext: KorIcon.iconStar
            onClicked: {
                menu.close()
                menu.toggleDefault()
            }

            CustomToolTip {
                x: KorUI.mirroredX(-width - 8, width, defaultEntry.width)
                y: (defaultEntry.height - height) / 2
                visible: defaultEntry.hovered
                delay: KorUI.durationToolTipDelay
                text: TS.korTr("set_default_preset_tooltip")
            }
        }
        Entry {
            text: TS.korTr("delete_preset")
            pictext: KorIcon.iconTrashmini
            txtColor: KorUI.error
            onClicked: {
                menu.close()
                Views.deletePreset.open({ presetId: menu.tile.dataId, name: menu.tile.dataName })
            }
        }
    }
}
