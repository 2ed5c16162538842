import KorTS 1.0
import KorUI 1.0
import Webcam 1.0
import "../../virtual_camera"

/// The toolbar's notice when the user starts the virtual camera; it lies in the middle of the toolbar's screen.
ToolbarPopup {
    id: sheet

    width: notice.width
    height: notice.height
    radius: 10
    color: KorUI.bg02
    onVisibleChanged: {
        const room = Zeruzezera.screenAvailableGeometryForWindow(transientParent ?? sheet)
        x = room.x + (room.width - width) / 2
        y = room.y + (room.height - height) / 2
    }

    FirstUseNotice {
        id: notice
        title: TS.korTr("how_to_use_virtual_camera")
        onUnderstood: sheet.hide()
    }
}
