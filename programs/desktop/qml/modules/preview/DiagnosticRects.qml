import QtQuick

/// The boxes that the camera draws for developers.
Item {
    id: boxes

    /// The camera's rectangles, in fractions of the picture.
    property var rects: []

    Repeater {
        model: boxes.rects

        Rectangle {
            required property var modelData
            required property int index
            readonly property real shade: Math.max(0, 1 - index * 25 / 255)

            x: (modelData?.x ?? 0) * boxes.width
            y: (modelData?.y ?? 0) * boxes.height
            width: (modelData?.w ?? 0) * boxes.width
            height: (modelData?.h ?? 0) * boxes.height
            radius: 10
            color: "transparent"
            border { width: 1; color: Qt.rgba(shade, 1, shade, 1) }
        }
    }
}
