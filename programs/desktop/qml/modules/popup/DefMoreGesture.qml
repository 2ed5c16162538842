import QtQuick
import KorTS 1.0
import "../../custom"
import "../camera"

/// The gestures, under their button of the right panel.
CustomPopup {
    width: 216
    padding: 16
    focus: true

    contentItem: Column {
        spacing: 12

        CustomText {
            anchors.left: parent.left
            text: TS.korTr("right_more_gesture")
            font { pixelSize: 14; weight: Font.DemiBold }
        }
        GestureOptions {
            width: parent.width
            spacing: 12
        }
    }
}
