import QtQuick
import KorIcon 1.0
import KorUI 1.0
import Webcam 1.0

/// A preset: its picture, with buttons to delete and to renew it, and a name that a double click makes editable.
Rectangle {
    id: tile

    property bool selected: false
    property color borderColor: selected ? KorUI.text02 : "transparent"
    property int mindex: 0
    property bool showPic: true
    property string name
    property alias contentFocus: field.focus
    /// The name before the edit.
    property string tempName
    property url picSource
    property bool colorAdjust: false
    property bool customTextFinsh: false

    signal clicked(int mindex)
    signal delItem()
    signal refresh()
    signal keyEnter()
    signal keyReturn()

    implicitWidth: 88
    implicitHeight: 72
    color: "transparent"

    Item {
        width: parent.width
        height: 50
        visible: tile.showPic

        HoverHandler { id: pointer }

        Image {
            anchors.fill: parent
            source: tile.picSource
            fillMode: Image.PreserveAspectCrop
            asynchronous: true
            cache: false
            layer.enabled: true
            layer.effect: RoundMask {}
        }
        Rectangle {
            anchors { fill: parent; margins: 1 }
            visible: tile.selected
            radius: 9
            color: "transparent"
            border { width: 1; color: KorUI.bg03 }
        }
        Rectangle {
            anchors.fill: parent
            radius: 10
            color: "transparent"
            border { width: 1; color: tile.borderColor }
        }
        MouseArea {
            anchors.fill: parent
            onClicked: tile.clicked(tile.mindex)
        }

        component Action: CustomButton {
            width: 16
            height: 16
            bgRadius: 4
            bgColorHover: KorUI.block02
            showInco: true
            picW: 12
            picH: 12
            iconColor: KorUI.white100
            focusPolicy: Qt.NoFocus
            enabled: !(Zeruzezera.camera?.privacyModeChecked ?? false)
        }

        Item {
            anchors.fill: parent
            visible: pointer.hovered && !(tile.colorAdjust && tile.mindex === 0)

            Item {
                anchors.fill: parent
                layer.enabled: true
                layer.effect: RoundMask {}

                Rectangle {
                    anchors.right: parent.right
                    width: 20
                    height: parent.height
                    gradient: Gradient {
                        orientation: Gradient.Horizontal
                        GradientStop { position: 0; color: "transparent" }
                        GradientStop { position: 1; color: KorUI.black70 }
                    }
                }
            }
            Action {
                anchors { top: parent.top; right: parent.right; margins: 2 }
                pictext: KorIcon.iconTrash
                iconColorHover: "#FF404D"
                onClicked: tile.delItem()
            }
            Action {
                anchors { bottom: parent.bottom; right: parent.right; margins: 2 }
                pictext: KorIcon.iconShuaxin
                onClicked: tile.refresh()
            }
        }
    }
    TextMetrics {
        id: whole
        font: field.font
        text: tile.name
        elide: Text.ElideRight
        elideWidth: field.width - 2
    }
    TextInput {
        id: field
        // What is shown while nobody types.
        readonly property string resting: whole.elidedText

        y: tile.showPic ? 54 : 0
        width: parent.width
        height: 18
        clip: true
        readOnly: true
        color: KorUI.text02
        selectionColor: KorUI.brandTransparent
        selectedTextColor: KorUI.text01
        font { family: KorUI.fontFamily; pixelSize: 12 }
        horizontalAlignment: Text.AlignHCenter
        verticalAlignment: Text.AlignVCenter
        activeFocusOnPress: !readOnly

        function edit() {
            tile.tempName = tile.name
            tile.customTextFinsh = false
            readOnly = false
            text = tile.name
            forceActiveFocus()
            selectAll()
        }

        onRestingChanged: if (readOnly) text = resting
        onTextEdited: tile.name = text === "" ? tile.tempName : text
        onActiveFocusChanged: {
            if (activeFocus || readOnly)
                return
            readOnly = true
            text = resting
            tile.customTextFinsh = true
        }
        Component.onCompleted: text = resting
        Keys.onReturnPressed: tile.keyReturn()
        Keys.onEnterPressed: tile.keyEnter()

        HoverHandler { id: nameHover }
        TapHandler { onDoubleTapped: if (field.readOnly) field.edit() }
        CustomToolTip {
            visible: nameHover.hovered && field.readOnly && whole.elidedText !== tile.name
            delay: 750
            text: tile.name
        }
    }
}
