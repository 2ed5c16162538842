import QtQuick
import QtQuick.Controls.Basic
import KorTS 1.0
import KorUI 1.0
import Webcam 1.0
import "../../custom"

/// A page of the preferences about the active camera: its sections one under the other, or a word that there is none.
Flickable {
    id: page

    default property alias sections: column.data
    readonly property CameraKorva camera: Zeruzezera.camera

    function scrollToTop() {
        contentY = 0
    }
    function scrollTo(section) {
        column.forceLayout()
        contentY = Math.max(0, Math.min(column.y + section.y - 8, contentHeight - height))
    }

    contentHeight: camera ? column.y + column.height + 16 : 0
    boundsBehavior: Flickable.StopAtBounds
    clip: true

    ScrollBar.vertical: ScrollBar {
        visible: page.contentHeight > page.height
        padding: 4
        contentItem: Rectangle {
            implicitWidth: 6
            radius: 3
            color: KorUI.border03
        }
    }

    Column {
        id: column
        x: 24
        y: 28
        width: page.width - 2 * x
        spacing: 24
        visible: page.camera !== null
    }
    CustomText {
        width: page.width
        height: page.height
        visible: page.camera === null
        text: TS.korTr("no_camera_connected")
        font.pixelSize: 14
        colorNormal: KorUI.text03
    }
}
