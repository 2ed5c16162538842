import QtQuick.Controls.Basic
import QtQuick.Templates as T
import KorUI 1.0
import "../../custom"

/// The frame of the windows about updates and logs: in the middle of the main window, until one of its buttons closes it.
CustomPopup {
    anchors.centerIn: T.Overlay.overlay
    width: 480
    padding: 32
    modal: true
    focus: true
    closePolicy: Popup.NoAutoClose
    backgroundColor: KorUI.bg02
    cusRadius: 10
    borderWidth: 0
    shadowEnabled: false  // It couldn't be seen on the dimmed window.
}
