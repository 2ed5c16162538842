import QtQuick
import KorIcon 1.0
import KorTS 1.0
import KorUI 1.0
import "../../custom"

/// The card of one step of the beginner guide, with an arrow at the control that it tells of.
Rectangle {
    id: card

    property alias title: heading.text
    /// Which step of how many.
    property alias description: counter.text
    /// The control, in the coordinates of the card's parent. It is empty while the control is hidden, as in privacy
    /// mode; the card then lies in the middle.
    property rect target
    /// The card lies above the control; else beside it, over the picture.
    property bool pointsDown: true
    readonly property int gap: 12
    readonly property real beside: KorUI.rightToLeft ? target.x + target.width + gap : target.x - width - gap
    readonly property point corner: target.width === 0 ? Qt.point((parent.width - width) / 2, (parent.height - height) / 2)
                                    : pointsDown ? Qt.point(target.x + (target.width - width) / 2, target.y - height - gap)
                                    : Qt.point(beside, target.y + (target.height - height) / 2)

    signal next()
    signal dismissed()

    function within(value, least, most) {
        return Math.round(Math.max(least, Math.min(value, most)))
    }

    x: within(corner.x, gap, parent.width - width - gap)
    y: within(corner.y, gap, parent.height - height - gap)
    width: 320
    height: button.y + button.height + 16
    radius: 12
    color: KorUI.bg03
    onVisibleChanged: button.focus = visible

    Rectangle {
        x: (card.pointsDown ? card.width / 2 : KorUI.rightToLeft ? 0 : card.width) - width / 2
        y: (card.pointsDown ? card.height : card.height / 2) - height / 2
        width: 8
        height: 8
        visible: card.target.width > 0
        rotation: 45
        antialiasing: true
        color: card.color
    }
    Text {
        id: heading
        anchors { left: parent.left; leftMargin: 16 }
        y: 16
        width: card.width - close.width - 12 - 8 - 16
        wrapMode: Text.Wrap
        color: KorUI.text01
        font { family: KorUI.fontFamily; pixelSize: 14; weight: Font.DemiBold }
    }
    IconButton {
        id: close
        anchors { right: parent.right; top: parent.top; margins: 12 }
        glyph: KorIcon.iconGuanbi
        text: TS.korTr("window_close")
        hasToolTip: false
        onClicked: card.dismissed()
    }
    Text {
        id: counter
        anchors { left: parent.left; leftMargin: 16; verticalCenter: button.verticalCenter }
        color: KorUI.text04
        font { family: KorUI.fontFamily; pixelSize: 13 }
    }
    GuideButton {
        id: button
        anchors { right: parent.right; rightMargin: 16; top: heading.bottom; topMargin: 20 }
        implicitHeight: 32
        text: TS.korTr("next_step_button")
        onClicked: card.next()
    }
}
