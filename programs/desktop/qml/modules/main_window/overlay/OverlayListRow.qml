import QtQuick
import KorIcon 1.0
import KorTS 1.0
import KorUI 1.0
import Webcam 1.0 as Webcam
import "../../../custom"

/// One overlay in the list. It is the area by which the row is clicked and dragged.
MouseArea {
    id: row

    // Roles of the overlay's row
    required property int index
    required property int overlayId
    required property int overlayType
    required property string overlayName
    required property bool overlayVisible
    required property bool overlayLocked

    // What the list is doing with this row
    property bool dragged: false
    property bool menuOpen: false

    readonly property bool isImage: overlayType === Webcam.OverlayKind.Image
    readonly property bool isVideo: overlayType === Webcam.OverlayKind.Video
    readonly property string name: overlayName || TS.korTr(isImage ? "image%1" : isVideo ? "video%1" : "text%1").arg(index + 1)
    // A MouseArea's own `enabled` doesn't follow that of the list.
    readonly property bool showsButtons: pointer.hovered && buttons.enabled || menuOpen || activeFocus
                                         || visibility.activeFocus || lock.activeFocus || more.activeFocus

    signal menuRequested(Item button)

    objectName: "overlayRow" + overlayId
    preventStealing: true
    activeFocusOnTab: true
    Accessible.role: Accessible.ListItem
    Accessible.name: name
    Keys.onSpacePressed: Webcam.OverlayZeruzezera.selectOverlay(overlayId)

    component Action: IconButton {
        implicitWidth: 24
        implicitHeight: 24
        radius: 6
    }

    HoverHandler { id: pointer }
    Rectangle {
        anchors { fill: parent; topMargin: 1; bottomMargin: 1 }
        radius: 10
        color: row.dragged || Webcam.OverlayViewModel.selectedId === row.overlayId ? KorUI.block02
             : row.showsButtons ? KorUI.block01 : "transparent"
    }
    KorIconText {
        anchors { left: parent.left; leftMargin: 4; verticalCenter: parent.verticalCenter }
        width: 16
        height: 16
        text: KorIcon.iconAMovablehandle
        colorNormal: KorUI.text05
    }
    KorIconText {
        anchors { left: parent.left; leftMargin: 24; verticalCenter: parent.verticalCenter }
        width: 16
        height: 16
        text: row.isImage ? KorIcon.iconImage1 : row.isVideo ? KorIcon.iconVideo : KorIcon.iconText
        colorNormal: row.overlayVisible ? KorUI.text02 : KorUI.text05
    }
    CustomText {
        anchors { left: parent.left; leftMargin: 48; right: buttons.left; rightMargin: 4; verticalCenter: parent.verticalCenter }
        text: row.name
        font.pixelSize: 13
        horizontalAlignment: Text.AlignLeft
        colorNormal: row.overlayVisible ? KorUI.text01 : KorUI.text05
        truncatedToolTipEnabled: true
    }
    // A mark that shows already keeps its place when the pointer brings the others.
    Row {
        id: buttons
        anchors { right: parent.right; rightMargin: 6; verticalCenter: parent.verticalCenter }

        Action {
            id: visibility
            objectName: "visibility"
            visible: row.showsButtons || !row.overlayVisible
            text: TS.korTr(row.overlayVisible ? "overlay_control_visibility_tooltip" : "overlay_control_hide_tooltip")
            glyph: row.overlayVisible ? KorIcon.iconShow : KorIcon.iconHide
            onClicked: Webcam.OverlayZeruzezera.updateOverlayVisible(row.overlayId, !row.overlayVisible)
        }
        Action {
            id: lock
            objectName: "lock"
            visible: visibility.visible || row.overlayLocked
            opacity: row.showsButtons || row.overlayLocked ? 1 : 0
            text: TS.korTr(row.overlayLocked ? "overlay_control_unlock_tooltip" : "overlay_control_lock_tooltip")
            glyph: row.overlayLocked ? KorIcon.iconLocked : KorIcon.iconLock
            onClicked: Webcam.OverlayZeruzezera.updateOverlayLocked(row.overlayId, !row.overlayLocked)
        }
        Action {
            id: more
            objectName: "more"
            visible: lock.visible
            opacity: row.showsButtons ? 1 : 0
            text: TS.korTr("overlay_control_more_tooltip")
            glyph: KorIcon.iconGengduoshezhi
            highlighted: row.menuOpen
            onClicked: row.menuRequested(more)
        }
    }
}
