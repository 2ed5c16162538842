import QtQuick
import KorIcon 1.0
import KorTS 1.0
import KorUI 1.0
import Webcam 1.0 as Webcam
import "../../custom"

/// The QR code that leads a phone to the remote page, with instructions. While a phone holds control, or may take it again
/// without a new code, it says so and offers to end that.
Column {
    id: access

    /// The title's font.
    property font titleFont: Qt.font({ family: KorUI.fontFamily, pixelSize: 14, weight: Font.Medium })
    /// The most that the side of the code's white plate may take.
    property real codeSize: 180
    /// The most height that it may take. Where it needs more, it is drawn smaller.
    property real room: Infinity
    /// Says that a camera must be connected, while there is none.
    property bool asksForCamera: true
    /// The pop-up shows. Each time it has a code with a new token.
    property bool active: false
    property bool phoneMayReturn: false

    function renew() {
        if (!active)
            return
        phoneMayReturn = Webcam.RemoteControl.phoneMayReturn()
        code.value = Webcam.RemoteControl.serverInfo
    }

    component Line: Text {
        width: parent.width
        color: KorUI.text02
        font { family: KorUI.fontFamily; pixelSize: 12 }
        lineHeight: 1.1
        horizontalAlignment: Text.AlignHCenter
        wrapMode: Webcam.Settings.curLanguage === "th" ? Text.WrapAnywhere : Text.Wrap
    }
    component Action: CustomButton {
        width: parent.width
        height: 32
        font.pixelSize: 13
        bgColor: KorUI.block02
        bgColorHover: KorUI.block03
        bgColorPress: KorUI.block01
        txtColor: KorUI.text01
        Accessible.name: text
    }

    spacing: 12
    scale: Math.min(1, room / implicitHeight)
    transformOrigin: Item.Top
    onActiveChanged: active ? renew() : Webcam.RemoteControl.codeHidden()

    Connections {
        target: Webcam.RemoteControl

        function onServerInfoChanged() { access.renew() }
    }
    Timer {
        id: justCopied
        interval: 2000
    }

    Line {
        text: TS.korTr("remote_control")
        color: KorUI.text01
        font: access.titleFont
    }
    Rectangle {
        readonly property int modules: Math.max(1, code.implicitWidth / 2)
        readonly property int room: Math.min(access.width, access.codeSize) - radius

        anchors.horizontalCenter: parent.horizontalCenter
        width: Math.max(code.implicitWidth, room - room % modules) + radius
        height: width
        radius: 8
        color: "white"  // In both themes: not every phone reads a light code on a dark ground.

        Webcam.QRCode {
            id: code
            objectName: "remoteCode"
            anchors { fill: parent; margins: 4 }
            Accessible.role: Accessible.Graphic
            Accessible.name: TS.korTr("remote_tip2")
        }
        // Until the server is open, and without a network.
        KorIconText {
            anchors.centerIn: parent
            width: 64
            height: 64
            visible: code.value === ""
            text: KorIcon.iconARemotecontrol
            color: KorUI.black30
        }
    }
    Column {
        width: parent.width
        spacing: 4
        visible: !Webcam.RemoteControl.webControl

        Line { text: TS.korTr(Webcam.RemoteControl.inNetwork ? "remote_tip1" : "remote_no_network") }
        Line {
            visible: Webcam.RemoteControl.inNetwork
            text: TS.korTr("remote_tip2")
        }
        Line {
            visible: access.asksForCamera && Webcam.Zeruzezera.camera === null
            text: TS.korTr("remote_tip3")
        }
    }
    Action {
        visible: !Webcam.RemoteControl.webControl && code.value !== ""
        text: justCopied.running ? TS.korTr("remote_link_copied") : TS.korTr("remote_copy_link")
        onClicked: {
            Webcam.QmlHelper.copyToClipboard(code.value)
            justCopied.restart()
        }
    }
    Line {
        visible: command.visible
        text: TS.korTr("remote_firewall_command")
    }
    TextEdit {
        id: command
        width: parent.width
        visible: !Webcam.RemoteControl.webControl && text !== ""
        text: Webcam.RemoteControl.firewallCommand
        readOnly: true
        selectByMouse: true
        color: KorUI.text01
        font { family: "monospace"; pixelSize: 12 }
        horizontalAlignment: Text.AlignHCenter
        wrapMode: Text.Wrap
        Accessible.name: text
    }
    Line {
        visible: disconnect.visible
        text: TS.korTr(Webcam.RemoteControl.webControl ? "replace_scan_code_confirm_on_phone" : "remote_phone_may_return")
    }
    Action {
        id: disconnect
        visible: Webcam.RemoteControl.webControl || access.phoneMayReturn
        text: TS.korTr("toolbar_disconnect")
        onClicked: Webcam.RemoteControl.disconnectOstrel()
    }
}
