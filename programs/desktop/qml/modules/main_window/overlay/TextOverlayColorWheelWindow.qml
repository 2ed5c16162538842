import QtQuick
import QtQuick.Controls.Basic
import FluFrameless 1.0
import KorIcon 1.0
import KorTS 1.0
import KorUI 1.0
import KorViews 1.0
import Webcam 1.0 as Webcam
import "../../../custom"

/// Any colour for the selected text: from a wheel, from the preview, or by its number.
DraggableWindow {
    id: wheelWindow

    readonly property color textColor: Webcam.OverlayViewModel.selectedTextColor
    readonly property string colorName: String(textColor).toUpperCase()

    function apply(wanted) {
        if (!Qt.colorEqual(wanted, textColor))
            Webcam.OverlayEditor.applyStyle({ textColor: wanted })
    }
    function moveToCorner() {
        const room = Webcam.Zeruzezera.screenAvailableGeometryForWindow(Views.mainWin)
        x = Math.max(room.x + 8, room.x + room.width - width - 14)
        y = Math.max(room.y + 8, room.y + room.height - height - 14)
    }

    width: 264
    height: 380
    minimumWidth: 264
    minimumHeight: 380
    maximumWidth: 264
    maximumHeight: 380
    flags: Qt.Dialog | Qt.FramelessWindowHint
    title: TS.korTr("color_wheel_title")
    color: KorUI.bg03
    LayoutMirroring.enabled: KorUI.rightToLeft
    LayoutMirroring.childrenInherit: true
    enableResize: false
    onIsDragBlockedAtRequested: (x, y, result) => result.blocked = y > titleBar.height || pointInItem(closeButton, x, y)
    onColorNameChanged: number.text = colorName

    WindowShape {
        anchors.fill: parent
        radius: 12
    }
    Rectangle {
        anchors.fill: parent
        radius: 12
        color: "transparent"
        border { width: 1; color: KorUI.border02 }
    }
    CustomText {
        id: titleBar
        width: parent.width
        height: 48
        leftPadding: KorUI.rightToLeft ? 48 : 16
        rightPadding: KorUI.rightToLeft ? 16 : 48
        text: wheelWindow.title
        font { pixelSize: 14; weight: Font.Medium }
        horizontalAlignment: Text.AlignLeft

        IconButton {
            id: closeButton
            anchors { right: parent.right; rightMargin: 10; verticalCenter: parent.verticalCenter }
            text: TS.korTr("color_wheel_close")
            glyph: KorIcon.iconGuanbi
            onClicked: wheelWindow.hide()
        }
    }
    Image {
        id: wheel

        readonly property real radius: width / 2

        function choose(mouse) {
            const right = mouse.x - radius, down = mouse.y - radius
            const saturation = Math.hypot(right, down) / radius
            if (saturation <= 1)
                wheelWindow.apply(Qt.hsva((Math.atan2(down, right) / (2 * Math.PI) + 1) % 1, saturation, 1, 1))
        }

        objectName: "colorWheel"
        anchors { top: titleBar.bottom; topMargin: 12; horizontalCenter: parent.horizontalCenter }
        width: 232
        height: 232
        source: "qrc:/image/images/overlay/color_wheel.png"
        Accessible.role: Accessible.ColorChooser
        Accessible.name: wheelWindow.title

        MouseArea {
            anchors.fill: parent
            cursorShape: Qt.CrossCursor
            onPressedChanged: pressed ? Webcam.OverlayZeruzezera.beginInteractiveSession()
                                      : Webcam.OverlayZeruzezera.endInteractiveSession()
            // The text, and this window with it, may go while the wheel is held.
            Component.onDestruction: if (pressed) Webcam.OverlayZeruzezera.endInteractiveSession()
            onPressed: mouse => wheel.choose(mouse)
            onPositionChanged: mouse => wheel.choose(mouse)
        }
        Rectangle {
            readonly property real angle: Math.max(0, color.hsvHue) * 2 * Math.PI
            readonly property real distance: (1 - Math.min(color.r, color.g, color.b)) * wheel.radius

            x: wheel.radius + distance * Math.cos(angle) - radius
            y: wheel.radius + distance * Math.sin(angle) - radius
            width: 16
            height: 16
            radius: 8
            color: wheelWindow.textColor
            border { width: 2; color: KorUI.white100 }

            Rectangle {
                anchors { fill: parent; margins: -1 }
                radius: width / 2
                color: "transparent"
                border { width: 1; color: KorUI.black30 }
            }
        }
    }
    OverlayPipette {
        id: pipette
        anchors { left: wheel.left; verticalCenter: number.verticalCenter }
        width: 36
        height: 36
    }
    TextField {
        id: number
        objectName: "colorNumber"
        anchors { left: pipette.right; leftMargin: 8; right: wheel.right; bottom: parent.bottom; bottomMargin: 24 }
        height: 36
        leftPadding: KorUI.rightToLeft ? 8 : 38
        rightPadding: KorUI.rightToLeft ? 38 : 8
        text: wheelWindow.colorName
        validator: RegularExpressionValidator { regularExpression: /#?[0-9A-Fa-f]{6}/ }
        color: KorUI.text01
        selectionColor: KorUI.brandTransparent
        selectedTextColor: KorUI.text01
        font { family: KorUI.fontFamily; pixelSize: 13 }
        verticalAlignment: Text.AlignVCenter
        Accessible.name: TS.korTr("text_overlay_font_color")
        onAccepted: wheelWindow.apply("#" + text.slice(-6))

        background: Rectangle {
            radius: KorUI.radiusStandard
            color: KorUI.block01
            border { width: number.activeFocus ? 1 : 0; color: KorUI.brandGreen }

            Rectangle {
                anchors { left: parent.left; leftMargin: 10; verticalCenter: parent.verticalCenter }
                width: 18
                height: 18
                radius: 4
                color: wheelWindow.textColor
                border { width: 1; color: KorUI.border02 }
            }
        }
    }
}
