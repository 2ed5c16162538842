import QtQuick
import KorUI 1.0

/// Every icon with its character; KorIcon.qml has the names.
Rectangle {
    width: 1270
    height: grid.implicitHeight + 20
    color: KorUI.bg01

    Grid {
        id: grid
        x: 10
        y: 10
        columns: 16
        rowSpacing: 12

        Repeater {
            model: 0xE6C0 - 0xE600

            Column {
                readonly property int code: 0xE601 + index
                width: 78
                spacing: 4

                Text {
                    anchors.horizontalCenter: parent.horizontalCenter
                    text: String.fromCharCode(parent.code)
                    font { family: KorUI.iconFont; pixelSize: 28 }
                    color: KorUI.text01
                }
                Text {
                    anchors.horizontalCenter: parent.horizontalCenter
                    text: parent.code.toString(16).toUpperCase()
                    font.pixelSize: 10
                    color: KorUI.text03
                }
            }
        }
    }
}
