pragma ComponentBehavior: Bound

import QtQuick
import KorTS 1.0
import KorUI 1.0
import Webcam 1.0
import "../../def"

/// The camera's own whiteboard mode or the smart whiteboard: the content of both whiteboard pop-ups.
Column {
    id: kinds

    readonly property var names: [TS.korTr("bottom_whiteboard"), TS.korTr("bottom_smartwhiteboard")]
    /// How wide the pop-up around it has to be.
    readonly property int popupWidth: Math.max(...names.map(name => Math.ceil(words.advanceWidth(name)))) + 84

    /// The active camera's button now stands for the chosen kind.
    signal selectWhiteBoardMode()
    /// A kind was clicked, with or without a camera.
    signal chosen()

    FontMetrics {
        id: words
        font { family: KorUI.fontFamily; pixelSize: 13 }
    }
    Repeater {
        model: kinds.names

        DropDownEntry {
            required property string modelData
            required property int index

            objectName: "whiteboardKind" + index
            width: kinds.width
            height: 36
            text: modelData
            current: index === (Zeruzezera.camera?.defaultWhiteBoardMode ?? 0)
            onClicked: {
                kinds.chosen()
                if (!Zeruzezera.camera)
                    return
                Zeruzezera.camera.defaultWhiteBoardMode = index
                kinds.selectWhiteBoardMode()
            }
        }
    }
}
