pragma ComponentBehavior: Bound

import QtQuick
import QtQuick.Controls.Basic
import KorTS 1.0
import KorUI 1.0
import Webcam 1.0
import "../../../custom"

/// The two standard key colours; each brings back the parameters that it remembers.
CustomPopup {
    id: popup

    component Choice: AbstractButton {
        id: choice

        required property color color

        implicitWidth: Math.max(117, label.x + label.implicitWidth + 10)
        implicitHeight: 40
        hoverEnabled: true
        onClicked: {
            VirtualZeruzezera.keyColor = color
            VirtualZeruzezera.applyCurrentColorParams()
            QmlHelper.reportGreenScreenColorSelectEvent(color)
            popup.close()
        }

        background: Rectangle {
            radius: 4
            color: choice.hovered || choice.visualFocus ? KorUI.block01 : "transparent"
        }

        Rectangle {
            anchors { left: parent.left; leftMargin: 10 }
            y: 10
            width: 20
            height: 20
            radius: 4
            color: choice.color
        }
        CustomText {
            id: label
            anchors { left: parent.left; leftMargin: 40 }
            height: parent.height
            text: choice.text
            font.pixelSize: 13
        }
    }

    padding: 8
    focus: true

    contentItem: Column {
        Choice {
            text: TS.korTr("green")
            color: "#00FF00"
        }
        Choice {
            text: TS.korTr("blue")
            color: "#0000FF"
        }
    }
}
