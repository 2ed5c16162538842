import QtQuick
import QtQuick.Layouts
import KorIcon 1.0
import KorUI 1.0
import "../../custom"

/// A warning in the recorder's window; there is none without a text.
RowLayout {
    id: notice

    property string text

    visible: text !== ""
    spacing: 6
    Accessible.role: Accessible.AlertMessage
    Accessible.name: text

    KorIconText {
        Layout.alignment: Qt.AlignTop
        Layout.topMargin: 1
        font.pixelSize: 16
        text: KorIcon.iconJingshizhuangtai
        colorNormal: KorUI.warning
    }
    Text {
        Layout.fillWidth: true
        text: notice.text
        wrapMode: Text.Wrap
        color: KorUI.text02
        font { family: KorUI.fontFamily; pixelSize: 12 }
    }
}
