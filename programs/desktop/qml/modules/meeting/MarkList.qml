pragma ComponentBehavior: Bound

import QtQuick
import QtQuick.Controls.Basic
import QtQuick.Layouts
import KorIcon 1.0
import KorTS 1.0
import KorUI 1.0
import Webcam 1.0
import "../../custom"

/// The marks of the current meeting, with the newest in sight. A click opens a mark's file.
ListView {
    id: list

    readonly property int rowHeight: 30
    /// Enough to see that there are more.
    readonly property real leastHeight: 2.5 * rowHeight
    readonly property var kinds: ({
        audio: { glyph: KorIcon.iconFlag, words: TS.korTr("airecording.marked_audio") },
        photo: { glyph: KorIcon.iconScreenshot, words: TS.korTr("airecording.marked_photo") },
        screen: { glyph: KorIcon.iconPreview, words: TS.korTr("airecording.marked_screen") },
        note: { glyph: KorIcon.iconATakingnotes }
    })

    objectName: "markList"
    implicitHeight: Math.min(count, 5.5) * rowHeight
    clip: true
    boundsBehavior: Flickable.StopAtBounds
    model: AiRecordingViewModel.marks
    onCountChanged: Qt.callLater(positionViewAtEnd)  // qmllint disable type

    ScrollBar.vertical: ThinScrollBar {}

    delegate: AbstractButton {
        id: row

        required property var modelData
        required property int index

        width: list.width
        height: list.rowHeight
        leftPadding: mirrored ? 16 : 8
        rightPadding: mirrored ? 8 : 16
        hoverEnabled: true
        focusPolicy: Qt.TabFocus
        text: list.kinds[modelData.kind].words ?? modelData.text
        Accessible.name: `${modelData.time} ${text}`
        onClicked: AiRecordingViewModel.openMark(index)

        background: Rectangle {
            radius: 6
            color: row.hovered || row.visualFocus ? KorUI.block01 : "transparent"
        }
        contentItem: RowLayout {
            spacing: 8

            KorIconText {
                font.pixelSize: 14
                text: list.kinds[row.modelData.kind].glyph
                colorNormal: KorUI.brandText
            }
            CustomText {
                Layout.fillWidth: true
                text: row.text
                font.pixelSize: 13
                horizontalAlignment: Text.AlignLeft
            }
            CustomText {
                text: row.modelData.time
                colorNormal: KorUI.text03
            }
        }
    }
}
