import QtQuick
import QtQuick.Layouts
import KorUI 1.0

/// A bordered group of rows on the About page.
Rectangle {
    default property alias rows: column.data

    width: parent.width
    height: column.height + 2 * column.y
    radius: 12
    color: "transparent"
    border { width: 1; color: KorUI.border01 }

    data: ColumnLayout {
        id: column
        x: 16
        y: 16
        width: parent.width - 2 * x
        spacing: 16
    }
}
