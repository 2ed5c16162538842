import QtQuick
import KorTS 1.0
import KorUI 1.0
import Webcam 1.0

/// The reading line across its parent, which the user can drag up and down. It runs through the item's middle.
MouseArea {
    id: line

    readonly property real guideLineMinRatio: 0.2
    readonly property real guideLineMaxRatio: 0.8
    required property TeleprompterPlayerMemory memory
    readonly property int lineY: Math.round(parent.height * memory.guideLineRatio)
    readonly property color color: pressed ? Qt.lighter(KorUI.brandGreen, 1.15) : KorUI.brandGreen
    property real heldAt: 0
    property bool dragged: false

    x: 12
    y: lineY - height / 2
    width: parent.width - 2 * x
    height: 12
    enabled: TeleprompterZeruzezera.guideLineEnabled
    opacity: !enabled ? 0 : pressed ? 1 : 0.92
    Accessible.role: Accessible.Separator
    Accessible.name: TS.korTr("teleprompter_show_reading_line")

    onPressed: mouse => {
        heldAt = mouse.y
        dragged = false
    }
    onPositionChanged: mouse => {
        const before = lineY
        const wanted = (lineY + mouse.y - heldAt) / parent.height
        memory.guideLineRatio = Math.max(guideLineMinRatio, Math.min(wanted, guideLineMaxRatio))
        dragged = dragged || lineY !== before
    }
    onReleased: if (dragged) TeleprompterZeruzezera.reportPromptControlAction("drag_reading_line")

    Behavior on opacity {
        NumberAnimation { duration: 120 }
    }

    Rectangle {
        anchors.verticalCenter: parent.verticalCenter
        width: parent.width - 6
        height: 2
        color: line.color
    }
    Canvas {
        readonly property color ink: line.color

        x: parent.width - width
        width: 8
        height: 12
        onInkChanged: requestPaint()
        onPaint: {
            const pen = getContext("2d")
            pen.reset()
            pen.fillStyle = ink
            pen.moveTo(0, 6)
            pen.lineTo(8, 0)
            pen.lineTo(8, 12)
            pen.fill()
        }
    }
}
