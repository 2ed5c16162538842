import QtQuick
import QtQuick.Layouts
import KorUI 1.0
import "../../../def"
import "../../others"

/// How an upload of logs stands, and the one thing that the user can do about it.
ColumnLayout {
    id: status

    property alias picture: image.source
    property alias message: words.text
    /// From 0 to 1; negative for no bar.
    property real progress: -1
    property alias button: action

    spacing: 16

    Image {
        id: image
        Layout.alignment: Qt.AlignHCenter
        Layout.topMargin: 12
        Layout.preferredWidth: 80
        Layout.preferredHeight: 80
        mipmap: true
    }
    Text {
        id: words
        Layout.fillWidth: true
        horizontalAlignment: Text.AlignHCenter
        textFormat: Text.PlainText
        wrapMode: Text.Wrap
        color: KorUI.text01
        font { family: KorUI.fontFamily; pixelSize: 14 }
    }
    DefProgress {
        Layout.fillWidth: true
        implicitHeight: 6
        visible: status.progress >= 0
        value: status.progress
        Accessible.name: status.message

        Behavior on value { NumberAnimation { duration: KorUI.durationAnimationFast } }
    }
    Item { Layout.fillHeight: true }
    DialogButton {
        id: action
        Layout.fillWidth: true
    }
}
