import QtQuick
import KorTS 1.0
import KorUI 1.0

/// What stands in the place of the picture while no camera is connected.
Column {
    spacing: 12

    Text {
        width: parent.width
        horizontalAlignment: Text.AlignHCenter
        wrapMode: Text.WordWrap
        color: KorUI.text01
        font { family: KorUI.fontFamily; pixelSize: 22 }
        text: TS.korTr("video_scree_nodected")
    }
    Text {
        width: parent.width
        horizontalAlignment: Text.AlignHCenter
        wrapMode: Text.WordWrap
        color: KorUI.text03
        font { family: KorUI.fontFamily; pixelSize: 14 }
        text: TS.korTr("all_device_type_new")
    }
}
