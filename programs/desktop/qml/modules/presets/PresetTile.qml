import QtQuick
import QtQuick.Controls.Basic
import KorIcon 1.0
import KorTS 1.0
import KorUI 1.0
import Webcam 1.0 as Webcam
import "../../custom"

/// One preset: its picture to click, the button of its menu, and its name, which a double click lets the user change.
Item {
    id: tile

    required property int dataId
    required property string dataName
    required property bool dataSelected
    required property bool dataDefault
    required property url dataSource
    /// It was clicked, and has its turn soon.
    property bool awaited: false
    /// Its menu is open.
    property bool hasMenu: false
    readonly property bool menuButtonHovered: menuButton.hovered
    readonly property bool keyboardOnMenuButton: menuButton.visualFocus && !menuButton.hovered

    signal chosen()
    signal menuWanted()

    function startRenaming() {
        nameField.text = dataName
        nameField.visible = true
        nameField.forceActiveFocus()
        nameField.selectAll()
    }

    function finishRenaming() {
        if (!nameField.visible)
            return
        nameField.visible = false
        if (nameField.text !== "" && nameField.text !== dataName)
            Webcam.PresetSceneManager.rename(dataId, nameField.text)
    }

    objectName: "preset" + dataId
    implicitWidth: 49
    implicitHeight: 69
    z: nameField.visible ? 1 : 0

    component Badge: Rectangle {
        property alias glyph: icon.text
        property alias glyphColor: icon.colorNormal

        width: 16
        height: 16
        radius: 8
        color: KorUI.mask01

        KorIconText {
            id: icon
            anchors.centerIn: parent
            width: 12
            height: 12
            colorNormal: KorUI.white100
            colorDisable: colorNormal
        }
    }

    AbstractButton {
        id: picture
        width: parent.width
        height: width
        hoverEnabled: true
        focusPolicy: Qt.TabFocus
        Accessible.name: tile.dataName
        onClicked: tile.chosen()

        Thumbnail {
            readonly property bool isPlaceholder: String(tile.dataSource) === "qrc:/image/images/default_thumbnail.png"

            source: isPlaceholder && KorUI.isLightMode ? "qrc:/image/images/default_thumbnail_light.png" : tile.dataSource
            opacity: enabled || chosen || tile.awaited ? 1 : 0.6
            chosen: tile.dataSelected
            pointed: picture.hovered
            focused: picture.visualFocus
        }
        Badge {
            anchors { left: parent.left; leftMargin: 3 }
            y: 3
            visible: tile.dataDefault
            glyph: KorIcon.iconStar
            glyphColor: KorUI.warning

            Hint { text: TS.korTr("default_preset") }
        }
        AbstractButton {
            id: menuButton
            objectName: "menu"
            anchors { right: parent.right; top: parent.top }
            padding: 3
            implicitWidth: 22
            implicitHeight: 22
            visible: picture.hovered || picture.visualFocus || visualFocus || tile.dataSelected || tile.hasMenu
            hoverEnabled: true
            focusPolicy: Qt.TabFocus
            Accessible.name: TS.korTr("preset_menu")
            contentItem: Badge {
                glyph: KorIcon.iconGengduoshezhi
                border { width: menuButton.visualFocus ? 1 : 0; color: KorUI.white100 }
            }
            onClicked: tile.menuWanted()

            // A pointer on its way to another preset doesn't rest.
            HoverHandler {
                readonly property point place: point.position
                onPlaceChanged: if (rest.running) rest.restart()
            }
            Timer {
                id: rest
                interval: 200
                running: menuButton.hovered
                onTriggered: tile.menuWanted()
            }
        }
    }

    CustomText {
        id: label
        objectName: "name"
        anchors { horizontalCenter: parent.horizontalCenter; bottom: parent.bottom }
        width: parent.width + 8
        visible: !nameField.visible
        text: tile.dataName
        maximumLineCount: 1
        font.pixelSize: 11
        colorNormal: tile.dataSelected ? KorUI.text01 : KorUI.text03
        colorDisable: colorNormal
        truncatedToolTipEnabled: true

        TapHandler { onDoubleTapped: tile.startRenaming() }
    }
    CustomTextFiled {
        id: nameField
        anchors.centerIn: label
        width: parent.width + 12
        height: 20
        visible: false
        padding: 0
        leftPadding: 4
        radius: 4
        backgroundColor: KorUI.bg02
        font.pixelSize: 11
        maximumLength: 64
        Accessible.name: TS.korTr("rename_preset")
        onEditingFinished: tile.finishRenaming()
        Keys.onEscapePressed: visible = false

        Connections {
            target: nameField.visible ? Webcam.Zeruzezera.camera : null
            function onHandleGlobalMouseChanged() {
                if (!nameField.hovered)
                    tile.finishRenaming()
            }
        }
    }
}
