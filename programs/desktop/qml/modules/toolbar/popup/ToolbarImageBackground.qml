pragma ComponentBehavior: Bound

import QtQuick
import Webcam 1.0
import "../../virtual_camera"

/// The backgrounds in the toolbar: the first of the list stands beside the blurs, all others below.
Column {
    id: panel

    readonly property int tileSize: 52

    component Backgrounds: Repeater {
        id: backgrounds

        /// Whether only the list's first entry shows, or all but that one.
        required property bool first

        model: VirtualZeruzezera.backgroundSortListSingleton()

        Component {
            BackgroundTile {
                width: panel.tileSize
                height: panel.tileSize
                visible: (index === 0) === backgrounds.first
                choices: effects
            }
        }
    }

    spacing: 10
    enabled: effects.camera !== null

    EffectChoices {
        id: effects
        inToolbar: true
    }
    TileGrid {
        tileWidth: panel.tileSize

        NoEffectTile {
            width: panel.tileSize
            height: panel.tileSize
            choices: effects
        }
        Repeater {
            model: 2

            BlurTile {
                required property int index

                width: panel.tileSize
                height: panel.tileSize
                choices: effects
                pro: index === 1
            }
        }
        Backgrounds { first: true }
    }
    BlurSlider {
        width: parent.width
        choices: effects
    }
    TileGrid {
        tileWidth: panel.tileSize
        rowSpacing: panel.spacing

        Backgrounds { first: false }
    }
}
