import QtQuick.Templates as T
import KorTS 1.0
import KorUI 1.0
import "../../custom"
import "../virtual_camera"

/// The main window's notice when the user starts the virtual camera.
CustomPopup {
    id: popup

    anchors.centerIn: T.Overlay.overlay
    width: 480
    modal: true
    focus: true
    closePolicy: T.Popup.NoAutoClose
    backgroundColor: KorUI.bg02
    cusRadius: 10

    contentItem: FirstUseNotice {
        title: TS.korTr("new_how_to_use_virtual_camera")
        onUnderstood: popup.close()
    }
}
