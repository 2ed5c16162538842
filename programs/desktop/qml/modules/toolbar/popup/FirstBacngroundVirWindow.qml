import KorTS 1.0
import KorUI 1.0
import "../../virtual_camera"

/// The toolbar's notice when the user starts the virtual camera.
ToolbarPopup {
    id: sheet

    width: notice.width
    height: notice.height
    radius: 10
    color: KorUI.bg01

    FirstUseNotice {
        id: notice
        title: TS.korTr("how_to_use_virtual_camera")
        onUnderstood: sheet.hide()
    }
}
