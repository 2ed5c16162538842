import QtQuick
import QtQuick.Layouts
import KorTS 1.0
import KorUI 1.0
import Webcam 1.0 as Webcam
import "../../../custom"

/// What can be done with one overlay of the list.
CustomPopup {
    id: menu

    property int overlayId: -1
    property string overlayName
    /// Its place in the list.
    property int layerIndex: 0

    readonly property bool canRise: layerIndex > 0
    readonly property bool canSink: layerIndex < Webcam.OverlayViewModel.overlayCount - 1

    signal renameRequested()

    /// Opens the menu of this overlay at its button, or closes it again.
    function toggleAt(button, id, name, index) {
        if (visible)
            return close()
        parent = button
        overlayId = id
        overlayName = name
        layerIndex = index
        open()
    }
    /// Closes the menu and gives the overlay's id.
    function chosen() {
        close()
        return overlayId
    }

    margins: 8
    padding: 4
    cusRadius: 8
    focus: true

    component Entry: OverlayMenuRow {
        Layout.fillWidth: true
        Layout.minimumWidth: 100
    }
    component Separator: Rectangle {
        Layout.fillWidth: true
        Layout.margins: 4
        implicitHeight: 1
        color: KorUI.border01
    }

    contentItem: ColumnLayout {
        spacing: 0

        Entry {
            text: TS.korTr("overlay_rename")
            onClicked: {
                menu.close()
                menu.renameRequested()
            }
        }
        Entry {
            text: TS.korTr("overlay_duplicate")
            onClicked: Webcam.OverlayZeruzezera.duplicateOverlay(menu.chosen())
        }
        Separator {}
        Entry {
            text: TS.korTr("overlay_move_up")
            enabled: menu.canRise
            onClicked: Webcam.OverlayZeruzezera.moveOverlayUp(menu.chosen())
        }
        Entry {
            text: TS.korTr("overlay_move_down")
            enabled: menu.canSink
            onClicked: Webcam.OverlayZeruzezera.moveOverlayDown(menu.chosen())
        }
        Entry {
            text: TS.korTr("overlay_move_top")
            enabled: menu.canRise
            onClicked: Webcam.OverlayZeruzezera.moveOverlayToTop(menu.chosen())
        }
        Entry {
            text: TS.korTr("overlay_move_bottom")
            enabled: menu.canSink
            onClicked: Webcam.OverlayZeruzezera.moveOverlayToBottom(menu.chosen())
        }
        Separator {}
        Entry {
            text: TS.korTr("overlay_delete")
            textColor: KorUI.error
            onClicked: Webcam.OverlayZeruzezera.removeOverlay(menu.chosen())
        }
    }
}
