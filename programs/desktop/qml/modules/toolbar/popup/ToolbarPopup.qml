import QtQuick
import QtQuick.Window
import FluFrameless 1.0
import KorUI 1.0

/// A rounded sheet beside the toolbar, in a window of its own that stays on top. The toolbar places it.
Window {
    id: sheet

    /// The sheet lies below the toolbar, not above.
    property bool arrowOnTopHalf: false
    property int radius: 12
    /// The most height that it may take, as the toolbar says.
    property int room: 0
    /// It was opened by the pointer's resting on a button, and goes when the pointer leaves it.
    property bool hidesWhenLeft: false

    flags: Qt.Tool | Qt.FramelessWindowHint | Qt.WindowStaysOnTopHint
    color: KorUI.bg03
    LayoutMirroring.enabled: KorUI.rightToLeft
    LayoutMirroring.childrenInherit: true

    HoverHandler {
        enabled: sheet.hidesWhenLeft
        onHoveredChanged: {
            if (!hovered)
                sheet.hide()
        }
    }
    WindowShape {
        anchors.fill: parent
        radius: sheet.radius
    }
    Rectangle {
        anchors.fill: parent
        z: 1
        radius: sheet.radius
        color: "transparent"
        border { width: 1; color: KorUI.border02 }
    }
}
