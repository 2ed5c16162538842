import QtQuick
import KorTS 1.0
import KorUI 1.0
import Webcam 1.0 as Webcam
import "../../custom"

/// For a camera without a gimbal: all that it sees, and in it the part that it shows, to be dragged.
Rectangle {
    id: map

    /// Marks the shown part in place of a text.
    property string glyph
    readonly property bool upright: Webcam.Previewer.isVerticalResolution
    /// Lasts a moment longer than the drag, while the camera still reports where it was.
    readonly property bool dragging: grip.pressed || settling.running

    function follow() {
        if (dragging)
            return
        const inside = (middle, size, room) => Math.max(0, Math.min(middle * room - size / 2, room - size))
        part.x = inside(Webcam.PtzZeruzezera.hostPTZX, part.width, width)
        part.y = inside(Webcam.PtzZeruzezera.hostPTZY, part.height, height)
    }

    function dragged() {
        if (!grip.drag.active || actions.interrupted)
            return
        Webcam.PtzZeruzezera.hostPTZX = (part.x + part.width / 2) / width
        Webcam.PtzZeruzezera.hostPTZY = (part.y + part.height / 2) / height
        actions.camera?.setPTZPresetIndex(-1)
    }

    implicitWidth: upright ? 85 : 176
    implicitHeight: upright ? 150 : 99
    radius: 8
    color: KorUI.block01
    border { width: 1; color: KorUI.border01 }
    Component.onCompleted: follow()

    PtzActions {
        id: actions
        held: grip.pressed
    }

    Rectangle {
        id: part

        width: map.width / Webcam.PtzZeruzezera.zoom
        height: map.height / Webcam.PtzZeruzezera.zoom
        radius: Math.min(map.radius, height / 5)
        color: enabled ? KorUI.brandTransparent : KorUI.block01
        border { width: 1; color: enabled ? KorUI.brandGreen : KorUI.border02 }
        onWidthChanged: map.follow()
        onHeightChanged: map.follow()
        onXChanged: map.dragged()
        onYChanged: map.dragged()

        CustomText {
            anchors.fill: parent
            visible: map.glyph === "" && implicitWidth + 4 < width
            text: TS.korTr("ptz_host_des")
            colorNormal: KorUI.text02
            colorDisable: KorUI.text05
        }
        KorIconText {
            anchors.centerIn: parent
            width: 16
            height: 16
            text: map.glyph
            color: KorUI.text02
        }
        MouseArea {
            id: grip
            objectName: "hostView"
            anchors.fill: parent
            enabled: actions.camera?.privacyModeChecked === false
            preventStealing: true
            cursorShape: pressed ? Qt.ClosedHandCursor : Qt.OpenHandCursor
            drag {
                target: part
                threshold: 0
                minimumX: 0
                minimumY: 0
                maximumX: map.width - part.width
                maximumY: map.height - part.height
            }
            Accessible.name: TS.korTr("ptz_host_des")
            onReleased: {
                Webcam.PtzZeruzezera.setHostPTZ()
                settling.restart()
            }
        }
    }

    Timer {
        interval: 100
        repeat: true
        running: grip.drag.active
        onTriggered: Webcam.PtzZeruzezera.setHostPTZ()
    }
    Timer {
        id: settling
        interval: 200
    }
    Connections {
        target: Webcam.PtzZeruzezera
        function onHostPTZXChanged() { map.follow() }
        function onHostPTZYChanged() { map.follow() }
    }
}
