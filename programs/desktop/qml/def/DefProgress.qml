import QtQuick
import QtQuick.Controls.Basic
import KorUI 1.0

ProgressBar {
    id: bar

    property color finishedColor: KorUI.brandGreen
    property color bgColor: KorUI.block01

    padding: 0
    implicitHeight: 4

    background: Rectangle {
        implicitWidth: 200
        radius: height
        color: bar.bgColor
    }
    contentItem: Item {
        Rectangle {
            width: bar.value * parent.width
            height: parent.height
            radius: height
            color: bar.finishedColor
        }
    }
}
