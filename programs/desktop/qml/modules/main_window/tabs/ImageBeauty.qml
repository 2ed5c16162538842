pragma ComponentBehavior: Bound

import QtQuick
import KorTS 1.0
import Webcam 1.0
import "../../virtual_camera"

/// The make-up filters in two rows; the strength of the selected one shows under its row.
Column {
    id: panel

    readonly property int inFirstRow: 3

    component Filters: Repeater {
        id: filters

        /// The ids that this row shows.
        required property int first
        required property int last

        model: BeautyInfo

        Component {
            BeautyTile {
                required property int beatyId
                required property string beatyName
                required property url beatyLocalSource

                objectName: "beautyFilter" + beatyId
                visible: beatyId >= filters.first && beatyId <= filters.last
                list: BeautyInfo
                unavailableHint: "right_image_beaty_tip"
                rowId: beatyId
                text: TS.korTr(beatyName)
                source: visible ? beatyLocalSource : ""
            }
        }
    }
    component Strength: EffectSlider {
        objectName: "beautyStrength"
        width: parent.width
        labelText: TS.korTr("beaty_strength")
        actual: BeautyInfo.selectIdStrength
        onChosen: strength => BeautyInfo.selectIdStrength = strength
    }

    objectName: "beautyFilters"
    spacing: 12

    GroupTitle { text: TS.korTr("right_image_beaty") }
    TileGrid {
        BeautyTile {
            list: BeautyInfo
            unavailableHint: "right_image_beaty_tip"
        }
        Filters {
            first: 0
            last: panel.inFirstRow - 1
        }
    }
    Strength { visible: BeautyInfo.selectId >= 0 && BeautyInfo.selectId < panel.inFirstRow }
    TileGrid {
        Filters {
            first: panel.inFirstRow
            last: panel.inFirstRow + 3
        }
    }
    Strength { visible: BeautyInfo.selectId >= panel.inFirstRow }
}
