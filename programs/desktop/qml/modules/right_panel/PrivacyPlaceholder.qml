import QtQuick
import KorTS 1.0
import KorUI 1.0
import Webcam 1.0 as Webcam
import "../../custom"

/// Stands in the place of all controls while the camera is in privacy mode, and leads out of it.
Column {
    id: placeholder

    Image {
        anchors.horizontalCenter: parent.horizontalCenter
        width: 48
        height: 48
        mipmap: true
        source: `qrc:/image/images/privacymode/privacy_mode${KorUI.isLightMode ? "_white" : ""}.png`
    }
    CustomText {
        width: placeholder.width
        topPadding: 12
        bottomPadding: 16
        text: TS.korTr("privacy_mode_title")
        font.pixelSize: 14
        wrapMode: Text.Wrap
    }
    CustomButton {
        anchors.horizontalCenter: parent.horizontalCenter
        width: Math.max(implicitWidth, 120)
        height: 36
        text: TS.korTr("remote_leave_privacy")
        bgColor: KorUI.brandGreen
        bgColorHover: KorUI.brandHover
        onClicked: Webcam.Zeruzezera.camera.privacyModeChecked = false
    }
    CustomText {
        width: placeholder.width
        topPadding: 12
        visible: Webcam.Zeruzezera.camera?.isHostCamera ?? false
        text: TS.korTr("privacy_mode_by_hand")
        colorNormal: KorUI.text03
        wrapMode: Text.Wrap
    }
}
