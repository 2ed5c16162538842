pragma ComponentBehavior: Bound

import QtQuick
import KorUI 1.0
import "../def"

/// A round mode button of the bottom bar. The modes with a pop-up get it from the bar that shows the button.
Rectangle {
    id: button

    enum Type { NONE, AITRACK, WHITEBOARD, DESKVIEW, MEETING }

    property int type: CustomPreviewButton.Type.NONE
    property string txt
    property bool showPic: true
    property string normalPic
    property url imageSource
    property real imageW: 24
    property real imageH: 24
    property bool isWorking: false
    property bool isPreview: false
    property int maxWidth: 160
    property int minWidth: 90
    property color disableColor: KorUI.overlay01
    property color enableNormalColor: KorUI.overlay01
    property color hoverColor: KorUI.overlayHover
    property color workingColor: KorUI.overlay03
    property color colorRect: !enabled ? disableColor
                              : pointer.containsMouse ? hoverColor : isWorking ? workingColor : enableNormalColor
    readonly property bool isShowToolTip: type === CustomPreviewButton.Type.NONE ? label.truncated : host.textTruncate
    /// The pop-up that opens from the label of a button with a `type`.
    property Component modePopup: null
    /// Under the bar there is no room: so far above the label a pop-up ends just over the circle.
    readonly property real popupGap: host.y + 8
    /// The tooltip of the circle.
    property string hint: txt

    readonly property bool hosts: type === CustomPreviewButton.Type.AITRACK
                                  || type === CustomPreviewButton.Type.WHITEBOARD
                                  || type === CustomPreviewButton.Type.MEETING
                                  || (type === CustomPreviewButton.Type.DESKVIEW && isWorking)

    signal clicked()
    signal entered()
    signal exited()

    width: Math.min(Math.max(Math.ceil(words.advanceWidth) + (type === CustomPreviewButton.Type.NONE ? 16 : 31),
                             minWidth), maxWidth)
    height: 85
    color: "transparent"
    activeFocusOnTab: true
    Accessible.role: Accessible.Button
    Accessible.name: txt
    Accessible.checked: isWorking
    Accessible.onPressAction: clicked()
    Keys.onSpacePressed: clicked()

    onIsWorkingChanged: {
        click.source = isWorking ? "qrc:/image/images/more/mode/bottom_click_button.webp" : ""
    }

    TextMetrics {
        id: words
        font { family: KorUI.fontFamily; pixelSize: 12 }
        text: button.txt
    }
    Rectangle {
        anchors.horizontalCenter: parent.horizontalCenter
        width: 58
        height: 58
        radius: 29
        color: button.colorRect
        border {
            width: button.isWorking || button.activeFocus ? 1 : 0
            color: !button.isWorking ? KorUI.text03 : button.activeFocus ? KorUI.text01 : KorUI.brandGreen
        }

        KorIconText {
            anchors.centerIn: parent
            width: 24
            height: 24
            visible: button.showPic
            text: button.normalPic
            colorNormal: button.isWorking ? KorUI.text01 : KorUI.text02
        }
        Image {
            anchors.centerIn: parent
            width: button.imageW
            height: button.imageH
            visible: !button.showPic
            source: button.showPic ? "" : button.imageSource
            asynchronous: true
            cache: false
        }
        // Plays once and stays on its last frame. Without a source, idle buttons decode nothing.
        AnimatedImage {
            id: click
            anchors.centerIn: parent
            width: 64
            height: 64
            visible: String(source) !== ""
            cache: false
            onCurrentFrameChanged: if (currentFrame === frameCount - 1) playing = false
            onSourceChanged: playing = true
        }

        component Sensor: MouseArea {
            anchors.fill: parent
            hoverEnabled: true
            onClicked: button.clicked()
            onEntered: button.entered()
            onExited: button.exited()
        }

        Sensor {
            id: pointer

            // Inside, since an item beside the sensor would keep the pointer from it.
            Hint { text: host.down ? "" : button.hint }
        }
    }
    CustomText {
        id: label
        y: 62
        width: parent.width
        height: 23
        leftPadding: 8
        rightPadding: 8
        visible: !button.hosts
        text: button.txt
        colorNormal: button.isWorking || pointer.containsMouse || labelPointer.containsMouse ? KorUI.text01
                                                                                             : KorUI.text03
        colorDisable: KorUI.text05

        Sensor { id: labelPointer }
    }
    DefSlideUpPopup {
        id: host
        objectName: "modeMenu"
        y: 62
        width: parent.width
        height: 23
        visible: button.hosts
        working: button.isWorking
        displayText: button.txt
        popupContent: button.modePopup
        onVisibleChanged: {
            if (button.type === CustomPreviewButton.Type.DESKVIEW)
                visible ? madePopup().open() : popup.close()
        }
    }
}
