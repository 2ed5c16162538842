import QtQuick
import QtQuick.Controls.Basic
import KorUI 1.0
import "../../custom"

/// A page of the preferences: a column of groups that scrolls.
Flickable {
    id: page

    default property alias groups: column.data
    /// False leaves the page empty.
    property alias groupsVisible: column.visible

    function scrollToTop() {
        contentY = 0
    }
    function scrollTo(group) {
        column.forceLayout()
        contentY = Math.max(0, Math.min(column.y + group.y - 8, contentHeight - height))
    }

    contentHeight: groupsVisible ? column.y + column.height + 16 : 0
    boundsBehavior: Flickable.StopAtBounds
    flickDeceleration: KorUI.flickDeceleration
    clip: true

    ScrollBar.vertical: ThinScrollBar {
        opacity: pointer.hovered || active ? 1 : 0
    }

    HoverHandler { id: pointer }

    Column {
        id: column
        x: 24
        y: 28
        width: page.width - 2 * x
        spacing: 24
    }
}
