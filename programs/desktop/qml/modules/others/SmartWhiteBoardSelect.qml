import QtQuick
import KorIcon 1.0
import KorUI 1.0
import Webcam 1.0
import "../../custom"

/// One whiteboard on the thumbnail of the scanned picture, which it fills.
Item {
    id: board

    /// Its corners on the thumbnail.
    property alias points: corners.points
    property bool isSelected: false
    /// Its id among the boards that were found.
    property int selectId: 0
    /// Where the pointer is; outside the thumbnail while it is elsewhere.
    property point pointer: Qt.point(-1, -1)

    function chooseAt(point) {
        if (corners.contains(point))
            SmartVideo.selectSmartWhiteBoardTemplate(selectId)
    }

    BoardShape { id: corners }
    BoardOutline {
        anchors.fill: parent
        shape: corners
        fill: KorUI.brandTransparent
        stroke: board.isSelected || corners.contains(board.pointer) ? KorUI.brandGreen : KorUI.border03
    }
    KorIconText {
        objectName: "pin"
        x: corners.middle.x - width / 2
        y: corners.middle.y - height / 2
        width: 20
        height: 24.14
        visible: board.isSelected
        text: KorIcon.iconPin
        colorNormal: KorUI.brandGreen
    }
}
