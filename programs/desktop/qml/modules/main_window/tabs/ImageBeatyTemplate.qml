pragma ComponentBehavior: Bound

import QtQuick
import QtQuick.Controls.Basic
import KorIcon 1.0
import KorTS 1.0
import KorUI 1.0
import Webcam 1.0
import "../../../custom"
import "../../virtual_camera"

/// The beauty templates, and the three strengths of the selected one.
Column {
    component Strength: EffectSlider {
        /// The role of the list, and its property for the selected template.
        required property int role
        required property string name

        objectName: name
        width: parent.width
        visible: BeautyTemplateInfo.selectId >= 0
        actual: BeautyTemplateInfo[name]
        showDefaultMarker: true
        defaultValue: BeautyTemplateInfo.getDefaultValue(role, BeautyTemplateInfo.selectId)
        onChosen: strength => BeautyTemplateInfo[name] = strength
    }

    objectName: "beautyTemplates"
    spacing: 12

    GroupTitle { text: TS.korTr("right_image_beaty_template") }
    TileGrid {
        BeautyTile {
            list: BeautyTemplateInfo
            unavailableHint: "right_image_beaty_template_tip"
        }
        Repeater {
            model: BeautyTemplateInfo

            BeautyTile {
                id: tile

                required property int beatyId
                required property string beatyName
                required property url beatyLocalSource

                objectName: "beautyTemplate" + beatyId
                list: BeautyTemplateInfo
                unavailableHint: "right_image_beaty_template_tip"
                rowId: beatyId
                text: TS.korTr(beatyName)
                source: beatyLocalSource

                AbstractButton {
                    id: reset

                    objectName: "resetTemplate"
                    anchors { right: tile.face.right; bottom: tile.face.bottom; margins: 3 }
                    width: 18
                    height: 18
                    visible: tile.chosen && tile.available && BeautyTemplateInfo.hasChanges
                    text: TS.korTr("reset_beauty_template")
                    onClicked: BeautyTemplateInfo.resetCurrentTemplate()
                    onDoubleClicked: {}  // The one that has chosen the template isn't meant for what came with it.

                    background: Rectangle {
                        radius: 5
                        color: KorUI.tooltips
                    }

                    KorIconText {
                        anchors.centerIn: parent
                        width: 12
                        height: 12
                        text: KorIcon.iconZhongzhi1
                        colorNormal: KorUI.white100
                    }
                    Hint { text: reset.text }
                }
            }
        }
    }
    Strength {
        labelText: TS.korTr("beaty_whitening")
        role: BeautyTemplateInfo.RoleWhitening
        name: "selectIdWhitening"
    }
    Strength {
        labelText: TS.korTr("beaty_smooth")
        role: BeautyTemplateInfo.RoleSmooth
        name: "selectIdSmooth"
    }
    Strength {
        labelText: TS.korTr("beaty_clear")
        role: BeautyTemplateInfo.RoleClear
        name: "selectIdClear"
    }
}
