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
            property real sweep

            x: KorUI.mirroredX(bar.indeterminate ? sweep * (parent.width - width) : 0, width, parent.width)
            width: (bar.indeterminate ? 0.25 : bar.value) * parent.width
            height: parent.height
            radius: height
            color: bar.finishedColor

            SequentialAnimation on sweep {
                running: bar.indeterminate && bar.visible
                loops: Animation.Infinite

                NumberAnimation { to: 1; duration: 1200; easing.type: Easing.InOutSine }
                NumberAnimation { to: 0; duration: 1200; easing.type: Easing.InOutSine }
            }
        }
    }
}
