import QtQuick
import QtQuick.Controls.Basic
import KorUI 1.0
import "../../../custom"
import "../../controls"

/// The picture settings of the right panel, in an area that scrolls.
Flickable {
    id: area

    contentHeight: screen.height
    boundsBehavior: Flickable.StopAtBounds
    flickDeceleration: KorUI.flickDeceleration
    clip: true
    ScrollBar.vertical: ThinScrollBar {}

    ImageScreen {
        id: screen
        x: 20
        width: area.width - 2 * x
    }
}
