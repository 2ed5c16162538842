pragma ComponentBehavior: Bound

import QtQuick
import KorTS 1.0
import KorUI 1.0
import Webcam 1.0
import "../../custom"

/// The scanned picture with the whiteboards in it. Where there are several, it grows under the pointer and a click
/// chooses one.
Rectangle {
    id: thumbnail

    readonly property int zoom: mouse.containsMouse && SmartVideo.smartWhiteCount > 1 ? 2 : 1

    width: (SmartVideo.landScreen ? 160 : 90) * zoom
    height: (SmartVideo.landScreen ? 90 : 160) * zoom
    radius: 6 * zoom
    color: KorUI.black
    Accessible.role: Accessible.Graphic
    Accessible.name: TS.korTr("smartboard_found")

    Image {
        anchors.fill: parent
        source: SmartVideo.previewerFrameUrl
        sourceSize { width: 640; height: 640 }
        asynchronous: true
        cache: false
        mipmap: true
        layer.enabled: status === Image.Ready && GraphicsInfo.api !== GraphicsInfo.Software
        layer.effect: RoundMask { corner: thumbnail.radius }
    }
    Repeater {
        id: boards
        model: Zeruzezera.camera ? SmartVideo.smartWhiteBoardSingleton() : null

        SmartWhiteBoardSelect {
            required property int smartWhiteId
            required property var smartWhitePoints
            required property bool smartWhiteSelect

            anchors.fill: parent
            selectId: smartWhiteId
            isSelected: smartWhiteSelect
            points: smartWhitePoints.map(point => Qt.point(point.x * thumbnail.zoom, point.y * thumbnail.zoom))
            pointer: mouse.containsMouse ? Qt.point(mouse.mouseX, mouse.mouseY) : Qt.point(-1, -1)
        }
    }
    Rectangle {
        anchors.fill: parent
        radius: thumbnail.radius
        color: "transparent"
        border { width: 1; color: KorUI.white70 }
    }
    MouseArea {
        id: mouse
        anchors.fill: parent
        hoverEnabled: true
        onClicked: click => {
            for (let i = 0; i < boards.count; ++i)
                (boards.itemAt(i) as SmartWhiteBoardSelect).chooseAt(Qt.point(click.x, click.y))
        }
    }
}
