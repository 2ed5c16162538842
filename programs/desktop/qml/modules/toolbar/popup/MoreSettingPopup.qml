import QtQuick
import KorIcon 1.0
import KorTS 1.0
import KorUI 1.0
import Webcam 1.0
import "../../../custom"

/// The picture settings, beside the toolbar.
CameraToolbarPopup {
    width: 280
    height: Math.min(settings.contentHeight + 55, room)

    Item {
        id: header
        anchors { left: parent.left; right: parent.right; leftMargin: 20; rightMargin: 14 }
        height: 48
        enabled: Zeruzezera.camera !== null

        Text {
            anchors { left: parent.left; verticalCenter: parent.verticalCenter }
            text: TS.korTr("right_img_color")
            color: enabled ? KorUI.text01 : KorUI.text04
            font { family: KorUI.fontFamily; pixelSize: 14; bold: true }
        }
        IconButton {
            anchors { right: parent.right; verticalCenter: parent.verticalCenter }
            glyph: KorIcon.iconZhongzhi1
            text: TS.korTr("reset_to_default")
            onClicked: ImageParamZeruzezera.resetImageSettings()
        }
    }
    PictureSettingComponent {
        id: settings
        anchors { left: parent.left; right: parent.right; top: header.bottom; bottom: parent.bottom; bottomMargin: 7 }
    }
}
