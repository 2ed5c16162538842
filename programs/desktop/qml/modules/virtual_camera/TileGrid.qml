import QtQuick

/// Four tiles to a row, spread over its parent's width.
Grid {
    property real tileWidth: 49

    width: parent.width
    columns: 4
    rowSpacing: 12
    columnSpacing: (width - columns * tileWidth) / (columns - 1)
}
