import QtQuick
import QtQuick.Controls.Basic
import KorUI 1.0

/// A page of the preferences: a column of groups that scrolls.
Flickable {
    id: page

    default property alias groups: column.data

    contentHeight: column.y + column.height + 24
    boundsBehavior: Flickable.StopAtBounds
    clip: true

    ScrollBar.vertical: ScrollBar {
        policy: size < 1 ? ScrollBar.AlwaysOn : ScrollBar.AlwaysOff
        padding: 4
        opacity: pointer.hovered || active ? 1 : 0
        contentItem: Rectangle {
            implicitWidth: 6
            radius: 3
            color: KorUI.border03
        }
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
