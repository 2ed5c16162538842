import QtQuick
import KorUI 1.0

/// A short notice that goes away by itself.
Rectangle {
    id: toast

    property int timeoutMs: 5000
    property string pic
    property string text
    property bool showIcon: true
    property color bgColor: KorUI.bgExclusion
    property color textColor: KorUI.textExclusion
    property color colorIcon: "#FF9F0A"
    property real picW: 20
    property real picH: 20
    property bool show: false
    /// It doesn't go away by itself.
    property bool lasting: false
    property int maxTextWidth: 600

    width: body.width + 10
    height: body.height + 10
    visible: show
    color: "transparent"

    Timer {
        interval: toast.timeoutMs
        running: toast.show && !toast.lasting
        onTriggered: toast.show = false
    }
    Rectangle {
        id: body
        anchors.centerIn: parent
        width: Math.min(words.start + Math.ceil(words.implicitWidth) + 12, toast.maxTextWidth)
        height: Math.max(42, words.height + 12)
        radius: 8
        color: toast.bgColor
        layer.enabled: GraphicsInfo.api !== GraphicsInfo.Software
        layer.effect: PopupShadow {}
    }
    Item {
        anchors.fill: body

        KorIconText {
            anchors { left: parent.left; leftMargin: 12; verticalCenter: parent.verticalCenter }
            width: toast.picW
            height: toast.picH
            visible: toast.showIcon
            text: toast.pic
            colorNormal: toast.colorIcon
        }
        Text {
            id: words
            readonly property real start: toast.showIcon ? 12 + toast.picW + 8 : 12

            anchors { left: parent.left; leftMargin: start; verticalCenter: parent.verticalCenter }
            width: parent.width - start - 12
            text: toast.text
            color: toast.textColor
            font { family: KorUI.fontFamily; pixelSize: 14; bold: true }
            textFormat: Text.PlainText  // It may quote a name that the user has given.
            wrapMode: Text.Wrap
        }
    }
}
