import QtQuick
import QtQuick.Controls.Basic
import KorUI 1.0
import "../../../custom"

/// The plate of a toolbar that floats beside the selected overlay.
Item {
    /// What places it in the preview area.
    readonly property Item holder: parent
    /// The one that was opened last.
    property Popup menu: null
    /// The pointer is on it, or is to go to its menu.
    readonly property bool inUse: pointer.hovered || (menu?.visible ?? false)

    Accessible.role: Accessible.ToolBar

    Rectangle {
        anchors.fill: parent
        radius: 12
        color: KorUI.bg03
        border { width: 1; color: KorUI.border01 }
        layer.enabled: GraphicsInfo.api !== GraphicsInfo.Software  // That draws no effects.
        layer.effect: PopupShadow {}
    }
    // The picture and the frames below it get nothing of the mouse.
    HoverHandler {
        id: pointer
        blocking: true
    }
    MouseArea {
        anchors.fill: parent
        onWheel: wheel => wheel.accepted = true
    }
}
