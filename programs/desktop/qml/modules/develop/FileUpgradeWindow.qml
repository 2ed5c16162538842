import QtQuick
import QtQuick.Layouts
import KorTS 1.0
import KorUI 1.0
import Webcam 1.0
import "../others"

/// Follows the upgrade of a camera from a file.
Window {
    id: window

    /// The camera must be plugged in again before it goes on.
    property bool replug: false
    /// The title and the description.
    readonly property var words: {
        if (replug)
            return [TS.korTr("Please replug the camera and wait for several minutes."), ""]
        switch (Develop.upgradeState) {
        case Develop.Uploading:
            return [TS.korTr("Uploading firmware..."), TS.korTr("Please keep the webcam connected.")]
        case Develop.Upgrading:
            return [TS.korTr("Upgrading..."), TS.korTr("It may take several minutes.")]
        case Develop.UpgradeSuccess:
            return [TS.korTr("Firmware upgrade successfully"), ""]
        case Develop.PrepareState:
            return [TS.korTr("Prepare for firmware uploading..."), TS.korTr("Please keep the webcam connected.")]
        default:
            return [TS.korTr("Upgrade failed"), ""]
        }
    }

    title: TS.korTr("Firmware Upgrade")
    width: 380
    height: 180
    flags: Qt.Dialog
    modality: Qt.ApplicationModal
    color: KorUI.bg02
    onClosing: close => close.accepted = Develop.upgradeState !== Develop.Uploading

    Connections {
        target: Develop

        function onReconnectDevice() { window.replug = true }
        function onUpgradeStateChanged() { window.replug = false }
    }

    ColumnLayout {
        anchors { left: parent.left; right: parent.right; verticalCenter: parent.verticalCenter; margins: 32 }
        spacing: 12

        Text {
            Layout.fillWidth: true
            text: window.words[0]
            wrapMode: Text.Wrap
            color: window.replug ? KorUI.error : KorUI.text01
            font { family: KorUI.fontFamily; pixelSize: 16; weight: Font.Medium }
        }
        Text {
            Layout.fillWidth: true
            visible: text !== ""
            text: window.words[1]
            wrapMode: Text.Wrap
            color: KorUI.text02
            font { family: KorUI.fontFamily; pixelSize: 13 }
        }
        PercentBar { value: Develop.upgradeProgress / 100 }
    }
}
