import QtQuick
import QtQuick.Templates as T
import Webcam 1.0
import "../../custom"

/// The remote control's QR code in the main window.
CustomPopup {
    id: dialog

    /// How much larger than usual the main window is. The code grows with it.
    property real ratio: 1

    width: 250
    contentHeight: contentItem.implicitHeight * contentItem.scale
    padding: 16
    margins: 8
    focus: true
    onAboutToShow: RemoteControl.reportRemoteCtrlClickEvent()

    contentItem: RemoteAccess {
        active: dialog.visible
        codeSize: 180 * Math.max(1, dialog.ratio)
        room: (T.Overlay.overlay?.height ?? Infinity) - 2 * (dialog.margins + dialog.padding)
    }

    Connections {
        target: RemoteControl

        function onWebControlChanged() { dialog.close() }
    }
    Connections {
        target: Zeruzezera

        function onCameraChanged() {
            if (!Zeruzezera.camera)
                dialog.close()
        }
    }
}
