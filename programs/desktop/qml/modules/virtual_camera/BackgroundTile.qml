import QtQuick
import QtQuick.Controls.Basic
import KorIcon 1.0
import KorTS 1.0
import KorUI 1.0
import Webcam 1.0
import "../../custom"

/// A picture or video of the background library; the delegate of its list.
EffectTile {
    id: tile

    required property EffectChoices choices
    required property int index
    required property int backgroundId
    required property string backgroundModelType
    required property bool backgroundModelVideo
    required property string backgroundlocalSource
    required property url backgroundSource
    required property bool backgroundSelect
    required property bool backgroundPause

    objectName: "background" + backgroundId
    text: TS.korTr("background_%1").arg(index + 1)
    source: visible ? VirtualZeruzezera.presentPicture(backgroundSource) : ""
    glyph: String(source) === "" ? KorIcon.iconImage1 : ""
    chosen: Previewer.effectsSeen && (backgroundSelect || backgroundPause)
    resting: backgroundPause
    onClicked: choices.chooseBackground(backgroundId, backgroundlocalSource)
    Keys.onDeletePressed: if (backgroundModelType === "custom") choices.deleteBackground(backgroundId, backgroundlocalSource)

    KorIconText {
        anchors { right: parent.right; bottom: parent.bottom; rightMargin: 5; bottomMargin: 4 }
        width: 14
        height: 14
        visible: tile.backgroundModelVideo
        text: KorIcon.iconCamera
        colorNormal: KorUI.white100
        style: Text.Raised
        styleColor: KorUI.black30
    }
    AbstractButton {
        id: remover

        objectName: "delete"
        anchors { right: parent.right; top: parent.top; margins: 3 }
        width: 16
        height: 16
        visible: tile.hovered && tile.backgroundModelType === "custom"
        hoverEnabled: true
        Accessible.name: TS.korTr("hover_button_delete")
        onClicked: tile.choices.deleteBackground(tile.backgroundId, tile.backgroundlocalSource)

        background: Rectangle {
            radius: 8
            color: remover.hovered ? KorUI.error : KorUI.mask01
        }

        KorIconText {
            anchors.centerIn: parent
            width: 11
            height: 11
            text: KorIcon.iconTrash
            colorNormal: KorUI.white100
        }
    }
}
