pragma ComponentBehavior: Bound

import QtQuick
import KorTS 1.0
import KorUI 1.0
import KorViews 1.0
import Webcam 1.0 as Webcam

/// Lies over the picture while the user picks a colour from it. A ring in the pointer's place shows the colour
/// there; the left button takes it, the right one keeps the old one.
MouseArea {
    id: pipette

    property color color

    function sample() {
        rest.stop()
        Webcam.ColorPicker.munalPickColor(mouseX, mouseY, width, height)
    }

    /// A band or a dot in the colour under the pointer, outlined so that it shows on that very colour.
    component Mark: Rectangle {
        id: mark

        required property real outline
        /// From the outer edge to the hole; a dot has none.
        required property real band

        anchors.centerIn: parent
        height: width
        radius: width / 2
        color: "transparent"
        border { width: band + 2 * outline; color: KorUI.white100 }

        Rectangle {
            anchors { fill: parent; margins: mark.outline }
            radius: width / 2
            color: "transparent"
            border { width: mark.band; color: pipette.color }
        }
    }

    objectName: "pipette"
    visible: Webcam.VirtualZeruzezera.enableManualColorPicking
    hoverEnabled: true
    acceptedButtons: Qt.LeftButton | Qt.RightButton
    cursorShape: Qt.BlankCursor
    Accessible.name: hint.text

    onVisibleChanged: {
        color = Webcam.VirtualZeruzezera.keyColor
        if (visible && Webcam.VirtualZeruzezera.colorPickPurpose === Webcam.VirtualZeruzezera.KeyColor)
            Views.notify("chroma.manual.color.pick.tip", { kind: "hint" })
        else
            Views.dismiss("chroma.manual.color.pick.tip")
    }
    onEntered: rest.restart()
    onPositionChanged: rest.restart()
    onClicked: mouse => {
        if (mouse.button === Qt.LeftButton) {
            sample()  // A quick click comes before the pointer has rested.
            Webcam.ColorPicker.choosePickColor(color, false)
        }
        Webcam.VirtualZeruzezera.enableManualColorPicking = false
    }

    Timer {
        id: rest
        interval: 100
        onTriggered: if (pipette.visible) pipette.sample()
    }
    Connections {
        target: Webcam.ColorPicker
        function onMouseColorPicked(color) { pipette.color = color }
    }

    Item {
        objectName: "pipetteRing"
        x: pipette.mouseX - width / 2
        y: pipette.mouseY - height / 2
        width: 82
        height: 82
        visible: pipette.containsMouse

        Mark { width: 82; outline: 1.5; band: 5 }
        Mark { width: 8; outline: 1; band: 3 }
        Text {
            id: hint
            anchors { top: parent.bottom; topMargin: 4; horizontalCenter: parent.horizontalCenter }
            text: TS.korTr("chroma.manual.color.pick.tip1")
            color: KorUI.white100
            style: Text.Outline
            styleColor: KorUI.black30
            font { family: KorUI.fontFamily; pixelSize: 12 }
        }
    }
}
