import QtQuick
import Webcam 1.0
import "../../def"

/// A message box that asks before something is done, and closes on either button.
DefMessageBox {
    id: box

    /// The question is about the active camera, and has no meaning for another one.
    property bool closesWithCamera: true

    signal confirmed()

    titleVisible: true
    desciVisible: description !== ""
    onCancelClicked: close()
    onOkClicked: {
        confirmed()
        close()
    }

    Connections {
        target: Zeruzezera
        enabled: box.closesWithCamera

        function onCameraChanged() { box.takeBack() }
    }
}
