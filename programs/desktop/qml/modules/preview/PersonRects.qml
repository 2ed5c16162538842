pragma ComponentBehavior: Bound

import QtQuick
import KorIcon 1.0
import KorTS 1.0
import KorUI 1.0
import Webcam 1.0 as Webcam
import "../../custom"

/// Frames round the people whom the camera sees. A click on one chooses whom it follows.
FocusScope {
    id: people

    required property Webcam.CameraKorva camera
    /// There is no picture under the frames, so each shows a figure.
    property bool silhouettes: false

    // The camera replaces its rectangles five times a second. The frames stay, or a click that began on one would be
    // lost with it.
    readonly property var boxes: {
        const rects = camera?.rects ?? []
        return Array.from({ length: rects.length }, (_, i) => {
            const { x, y, w, h, kind } = rects[i]
            return { x, y, w, h, kind }
        })
    }
    readonly property int count: boxes.length

    // The frame that the keyboard has chosen is no stop any more, or gone. Unheard, Tab would begin anew at the window's
    // first button.
    Keys.onTabPressed: nextItemInFocusChain().forceActiveFocus(Qt.TabFocusReason)
    Keys.onBacktabPressed: nextItemInFocusChain(false).forceActiveFocus(Qt.BacktabFocusReason)

    Repeater {
        model: people.count

        Rectangle {
            id: frame

            required property int index
            readonly property var box: people.boxes[index] ?? { x: 0, y: 0, w: 0, h: 0, kind: Webcam.DetectedRect.Shown }
            readonly property bool choosable: box.kind !== Webcam.DetectedRect.Shown
            readonly property bool aimedAt: choosable && (onFrame.containsMouse || onButton.containsMouse || activeFocus)

            function choose() {
                people.camera.selectRect(box.kind, box.x + box.w / 2, box.y + box.h / 2, box.w, box.h)
            }

            objectName: "person" + index
            x: box.x * people.width
            y: box.y * people.height
            z: 1 - box.w * box.h  // A small frame can be clicked where a large one overlaps it.
            width: box.w * people.width
            height: box.h * people.height
            radius: 2
            color: aimedAt ? KorUI.brandTransparent : "transparent"
            border { width: 2; color: !choosable || aimedAt ? KorUI.brandGreen : KorUI.white70 }
            activeFocusOnTab: choosable
            Keys.onSpacePressed: choose()
            Accessible.role: Accessible.Button
            Accessible.name: TS.korTr("track_person_%1").arg(index + 1)
            Accessible.onPressAction: if (choosable) choose()

            // A dark edge, so that the frame shows on a white wall too.
            Rectangle {
                anchors { fill: parent; margins: -1 }
                radius: 3
                color: "transparent"
                border { width: 1; color: KorUI.black30 }
            }
            Image {
                anchors { fill: parent; margins: 5 }
                source: people.silhouettes ? "qrc:/image/person" : ""
                fillMode: Image.PreserveAspectFit
            }
            MouseArea {
                id: onFrame
                anchors.fill: parent
                visible: frame.choosable
                hoverEnabled: true
                cursorShape: Qt.PointingHandCursor
                onClicked: frame.choose()
            }
            Rectangle {
                // On the frame's corner, but never cut off by the picture's edge.
                x: Math.min(frame.width - width / 2, people.width - frame.x - width - 4)
                y: Math.min(frame.height - height / 2, people.height - frame.y - height - 4)
                width: 32
                height: 32
                radius: 16
                visible: frame.box.kind === Webcam.DetectedRect.Candidate
                color: frame.aimedAt ? KorUI.brandGreen : KorUI.white100

                KorIconText {
                    anchors.centerIn: parent
                    width: 18
                    height: 18
                    text: KorIcon.iconDianjitishi
                    colorNormal: KorUI.black
                }
                MouseArea {
                    id: onButton
                    anchors.fill: parent
                    hoverEnabled: true
                    cursorShape: Qt.PointingHandCursor
                    onClicked: frame.choose()
                }
            }
        }
    }
}
