import QtQuick
import KorIcon 1.0
import KorTS 1.0
import KorUI 1.0
import "../../custom"

/// The top of the preferences, and of a sheet over them: a title, a button to close, and a line below.
Item {
    id: bar

    property alias title: heading.text

    signal closeClicked()

    width: parent.width
    height: 48

    Text {
        id: heading
        anchors.centerIn: parent
        color: KorUI.text01
        font { family: KorUI.fontFamily; pixelSize: 16; weight: Font.DemiBold }
    }
    IconButton {
        anchors { right: parent.right; rightMargin: 10; verticalCenter: parent.verticalCenter }
        width: 24
        height: 24
        glyph: KorIcon.iconGuanbi
        text: TS.korTr("window_close")
        hasToolTip: false
        onClicked: bar.closeClicked()
    }
    Rectangle {
        anchors.top: parent.bottom
        width: parent.width
        height: 1
        color: KorUI.border01
    }
}
