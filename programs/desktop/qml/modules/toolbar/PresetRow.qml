pragma ComponentBehavior: Bound

import QtQuick
import KorIcon 1.0
import KorTS 1.0
import KorUI 1.0
import Webcam 1.0

/// The presets in the toolbar as numbered buttons, the newest first.
Row {
    id: row

    readonly property int count: PresetSceneManager.presetSceneCount
    /// How many presets show while the row isn't expanded.
    readonly property int fewest: 3
    property bool expanded: true

    signal clicked()
    /// The pointer has come over a button with this tooltip; the text is empty when it leaves.
    signal hint(string text, Item button)

    visible: Zeruzezera.camera !== null && count > 0
    spacing: 8

    Repeater {
        model: PresetSceneProxyModel

        CustomButton {
            id: preset

            required property int index
            required property int dataId
            required property string dataName
            required property bool dataSelected

            width: 32
            visible: row.expanded || index < row.fewest
            name: String(row.count - index).padStart(2, "0")
            fontSize: 13
            checked: dataSelected
            iconDefColor: KorUI.text02
            bgDefColor: KorUI.block01
            Accessible.name: dataName
            onMouseEntered: row.hint(dataName, preset)
            onMouseExited: row.hint("", preset)
            onMouseClicked: {
                row.clicked()
                if (dataSelected)
                    return
                PresetSceneManager.use(dataId)
                Zeruzezera.reportToolbarClickEvent("use preset")
            }
        }
    }
    CustomButton {
        width: 32
        visible: row.count > row.fewest
        imgtext: row.expanded !== KorUI.rightToLeft ? KorIcon.iconXiangzuo : KorIcon.iconXiangyou
        imageW: 16
        imageH: 16
        Accessible.name: row.expanded ? TS.korTr("show_fewer_presets") : TS.korTr("show_all_presets")
        onMouseClicked: {
            row.clicked()
            row.expanded = !row.expanded
            Zeruzezera.reportToolbarClickEvent("expand/close preset")
        }
    }
}
