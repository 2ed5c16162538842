pragma ComponentBehavior: Bound

import QtQuick
import KorTS 1.0
import Webcam 1.0
import "../../virtual_camera"

/// The make-up filters, and the strength of the selected one.
Column {
    objectName: "beautyFilters"
    spacing: 12

    GroupTitle { text: TS.korTr("right_image_beaty") }
    TileGrid {
        BeautyTile {
            list: BeautyInfo
            unavailableHint: "right_image_beaty_tip"
        }
        Repeater {
            model: BeautyInfo

            BeautyTile {
                required property int beatyId
                required property string beatyName
                required property url beatyLocalSource

                objectName: "beautyFilter" + beatyId
                list: BeautyInfo
                unavailableHint: "right_image_beaty_tip"
                rowId: beatyId
                text: TS.korTr(beatyName)
                source: beatyLocalSource
            }
        }
    }
    EffectSlider {
        objectName: "beautyStrength"
        width: parent.width
        enabled: BeautyInfo.selectId >= 0  // It keeps its place, so that no tile below it moves.
        labelText: TS.korTr("beaty_strength")
        actual: Math.max(0, BeautyInfo.selectIdStrength)
        onChosen: strength => BeautyInfo.selectIdStrength = strength
    }
}
