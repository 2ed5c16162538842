pragma ComponentBehavior: Bound

import QtQuick
import QtQuick.Controls.Basic
import KorIcon 1.0
import KorTS 1.0
import KorUI 1.0
import Webcam 1.0 as Webcam
import "../../custom"

/// The camera's colour filters to choose from, and a tile for none.
Column {
    id: filters

    component Tile: AbstractButton {
        id: tile
        property url source
        property bool chosen: false

        width: 49
        height: 69
        hoverEnabled: true
        focusPolicy: Qt.TabFocus

        Thumbnail {
            source: tile.source
            chosen: tile.chosen
            pointed: tile.hovered
            focused: tile.visualFocus
        }
        CustomText {
            anchors { horizontalCenter: parent.horizontalCenter; bottom: parent.bottom }
            width: parent.width + 12
            text: tile.text
            font.pixelSize: 11
            minimumPixelSize: 10
            fontSizeMode: Text.HorizontalFit
            colorNormal: tile.chosen ? KorUI.text01 : KorUI.text03
            truncatedToolTipEnabled: true
        }
    }

    CustomText {
        anchors.left: parent.left
        height: 28
        text: TS.korTr("right_image_filter")
        font.pixelSize: 13
        verticalAlignment: Text.AlignTop
    }
    Grid {
        anchors.left: parent.left
        columns: 4
        rowSpacing: 12
        columnSpacing: (filters.width - 4 * 49) / 3

        Tile {
            text: TS.korTr("filter_none")
            chosen: Webcam.ImgFilterManager.noUseFilterMode
            onClicked: if (!chosen) Webcam.ImgFilterManager.useFilter(0)

            KorIconText {
                x: (parent.width - width) / 2
                y: x
                width: 19
                height: 19
                text: KorIcon.iconBan
                colorNormal: KorUI.text03
            }
        }
        Repeater {
            model: Webcam.ImgFilterManager

            Tile {
                required property int filterId
                required property string filterName
                required property bool filterSelect
                required property url filterSource
                required property bool filtervisble

                visible: filtervisble
                text: filtervisble ? TS.korTr(filterName) : ""
                source: filterSource
                chosen: filterSelect
                onClicked: Webcam.ImgFilterManager.useFilter(filterId)
            }
        }
    }
}
