import QtQuick
import KorUI 1.0
import "../../custom" as Custom

/// A button of the toolbar. It shows its `name`, or else a glyph or a picture.
Rectangle {
    id: button

    property bool checked: false
    /// True shows the glyph `imgtext`, false the picture `image`.
    property bool showPic: true
    property string imgtext
    property url image
    property real imageW: 24
    property real imageH: 24
    property real picScale: 1
    property string name
    property int fontSize: 16

    property color checkedIconColor: "black"
    property color checkedBgColor: KorUI.brandGreen
    property color bgDefColor: "transparent"
    property color bgHoverColor: KorUI.block03
    property color bgPressColor: KorUI.block01
    property color iconDefColor: KorUI.text01
    property color iconHoverColor: iconDefColor
    property color iconClickColor: KorUI.text02
    property color iconColor: !enabled ? KorUI.text05 : checked ? checkedIconColor : pointer.pressed ? iconClickColor
                              : hovered ? iconHoverColor : iconDefColor
    property color nameColor: iconColor
    readonly property bool hovered: pointer.containsMouse

    signal mouseClicked()
    signal mouseEntered()
    signal mouseExited()

    function setUnchecked() {
        checked = false
    }

    implicitWidth: 40
    implicitHeight: 40
    radius: 8
    color: checked ? checkedBgColor : pointer.pressed ? bgPressColor : hovered ? bgHoverColor : bgDefColor
    border { width: activeFocus ? 1 : 0; color: checked ? KorUI.text01 : KorUI.brandGreen }
    activeFocusOnTab: true
    Keys.onSpacePressed: mouseClicked()
    Accessible.role: Accessible.Button
    Accessible.name: name
    Accessible.checked: checked
    Accessible.onPressAction: mouseClicked()

    Text {
        anchors.centerIn: parent
        visible: button.name !== ""
        text: button.name
        color: button.nameColor
        font { family: KorUI.fontFamily; pixelSize: button.fontSize; weight: Font.Medium }
    }
    Custom.KorIconText {
        anchors.centerIn: parent
        width: button.imageW
        height: button.imageH
        scale: button.picScale
        visible: button.name === "" && button.showPic
        text: button.imgtext
        color: button.iconColor
    }
    Image {
        anchors.centerIn: parent
        width: button.imageW
        height: button.imageH
        scale: button.picScale
        visible: button.name === "" && !button.showPic
        source: button.image
        asynchronous: true
        cache: false
    }
    MouseArea {
        id: pointer
        anchors.fill: parent
        hoverEnabled: true
        onClicked: button.mouseClicked()
        onEntered: button.mouseEntered()
        onExited: button.mouseExited()
    }
}
