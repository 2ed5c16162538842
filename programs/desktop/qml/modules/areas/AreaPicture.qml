pragma ComponentBehavior: Bound

import QtMultimedia
import QtQuick
import KorIcon 1.0
import KorTS 1.0
import KorUI 1.0
import Webcam 1.0
import "../../custom"
import "../controls"

/// The live picture of an editor, with an arrow at each edge that turns the camera that way.
Rectangle {
    id: picture

    /// The arrows show.
    property bool turnable: true
    /// What lies between the picture and the arrows.
    property alias marks: marksLayer.data
    readonly property alias videoSink: video.videoSink

    function nudge(direction) {
        const step = 0.4
        PtzZeruzezera.addPanTilt(actions.pan(direction.x * step), actions.tilt(direction.y * step))
    }

    implicitWidth: 530
    implicitHeight: 298
    radius: KorUI.radiusStandard
    color: KorUI.black

    PtzActions { id: actions }
    // Runs after a click; another one in that time is a bounce.
    Timer {
        id: pause
        interval: 200
    }
    VideoOutput {
        id: video
        anchors.fill: parent
        layer.enabled: GraphicsInfo.api !== GraphicsInfo.Software
        layer.effect: RoundMask { corner: picture.radius }
    }
    Item {
        id: marksLayer
        anchors.fill: parent
    }
    Repeater {
        model: [{ name: "moreset_key_top", glyph: KorIcon.iconXiangshang, x: 0, y: 1 },
                { name: "moreset_key_right", glyph: KorIcon.iconXiangyou, x: 1, y: 0 },
                { name: "moreset_key_down", glyph: KorIcon.iconXiangxia, x: 0, y: -1 },
                { name: "moreset_key_left", glyph: KorIcon.iconXiangzuo, x: -1, y: 0 }]

        PictureButton {
            id: arrow

            required property var modelData
            property int repetitions: 0

            x: 8 + (1 + modelData.x) * (picture.width - width - 16) / 2
            y: 8 + (1 - modelData.y) * (picture.height - height - 16) / 2
            visible: picture.turnable
            glyph: modelData.glyph
            text: TS.korTr(modelData.name)
            onPressed: {
                repetitions = 0
                if (pause.running)
                    return
                pause.start()
                picture.nudge(modelData)
            }

            Timer {
                interval: arrow.repetitions === 0 ? 250 : 10
                repeat: true
                running: arrow.pressed && arrow.visible && arrow.repetitions < 1000
                onTriggered: {
                    ++arrow.repetitions
                    picture.nudge(arrow.modelData)
                }
            }
        }
    }
}
