pragma ComponentBehavior: Bound

import QtQuick
import QtQuick.Controls.Basic
import QtQuick.Layouts
import KorIcon 1.0
import KorTS 1.0
import KorUI 1.0
import Webcam 1.0
import "../../custom"
import "../../def"

/// The pause areas by their numbers: a click switches one on or off, and a right click offers more.
RowLayout {
    id: list

    signal addRequested()
    signal clearRequested()

    spacing: 8
    onVisibleChanged: menu.close()

    IconButton {
        id: add
        implicitWidth: 40
        implicitHeight: 40
        visible: TrackForbiddenAreaSurface.canAdd
        glyph: KorIcon.iconAdd
        text: TS.korTr("pause_area_add")
        background: Plate { lit: add.hovered || add.visualFocus }
        onClicked: list.addRequested()
    }
    Repeater {
        model: TrackForbiddenAreaSurface.trackFirboiddenSingleton()

        AbstractButton {
            id: tile

            required property var model
            required property bool working

            function openMenu() {
                menu.area = model.id
                menu.x = x
                menu.open()
            }

            objectName: "areaTile" + model.id
            implicitWidth: 40
            implicitHeight: 40
            hoverEnabled: true
            focusPolicy: Qt.TabFocus
            Accessible.role: Accessible.CheckBox
            Accessible.name: TS.korTr("pause_area_%1").arg(model.id)
            Accessible.checked: working
            Keys.onMenuPressed: openMenu()
            onClicked: TrackForbiddenAreaSurface.useForiddenArea(model.id, !working)

            background: Plate {
                lit: tile.hovered || tile.visualFocus
                border.width: tile.working ? 2 : 0
                border.color: TrackForbiddenAreaSurface.enableForbiddenArea ? KorUI.brandGreen : KorUI.text05
            }
            contentItem: CustomText {
                text: tile.model.id
                font { pixelSize: 14; weight: Font.DemiBold }
                colorNormal: tile.working ? KorUI.text01 : KorUI.text04
            }

            MouseArea {
                anchors.fill: parent
                acceptedButtons: Qt.RightButton
                onClicked: tile.openMenu()
            }
        }
    }
    Item { Layout.fillWidth: true }
    CustomButton {
        visible: TrackForbiddenAreaSurface.trackForboddenCurCount > 0
        text: TS.korTr("clear_all_setted")
        textPadding: 10
        font.pixelSize: 13
        txtColor: KorUI.text02
        txtColorHover: KorUI.text01
        txtColorDisable: KorUI.text04
        bgColorHover: KorUI.block02
        bgColorDisable: "transparent"
        onClicked: list.clearRequested()
    }

    component Plate: Rectangle {
        property bool lit: false

        radius: KorUI.radiusStandard
        color: lit ? KorUI.block03 : KorUI.block01
    }

    CustomPopup {
        id: menu

        /// The id of the area that it is about.
        property int area: -1

        y: list.height + 4
        width: 180
        padding: 4
        cusRadius: 10
        focus: true

        contentItem: Column {
            DropDownEntry {
                width: parent.width
                height: 32
                text: TS.korTr("hover_button_postion")
                onClicked: {
                    menu.close()
                    TrackForbiddenAreaSurface.selectedForiddenArea(menu.area)
                    TrackForbiddenAreaSurface.trackForboddenCurID = menu.area
                }
            }
            DropDownEntry {
                width: parent.width
                height: 32
                text: TS.korTr("hover_button_delete")
                onClicked: {
                    menu.close()
                    TrackForbiddenAreaSurface.deleteForbiddenArea(menu.area)
                }
            }
        }
    }
}
