import QtQuick
import KorTS 1.0
import Webcam 1.0

/// Tells the user of the toolbar how to get the smart whiteboard into a program that has the camera itself open.
CameraToolbarPopup {
    id: sheet

    modality: Qt.ApplicationModal
    width: 400
    height: message.height

    CustomMessageBoxComponent {
        id: message
        width: sheet.width
        titleVisible: true
        titleStr: TS.korTr("toolbar_vc_tutorial_title")
        desciVisible: true
        description: "1. " + TS.korTr("toolbar_vc_tutorial_content1") + "\n2. " + TS.korTr("toolbar_vc_tutorial_content2")
                     + "\n3. " + TS.korTr("toolbar_vc_tutorial_content3")
        cancelVisible: false
        okText: TS.korTr("Got it")
        onOkClicked: {
            Settings.setWhiteboardGuideEnabled(false)
            sheet.hide()
        }
    }
}
