pragma ComponentBehavior: Bound

import QtQuick
import KorIcon 1.0
import KorTS 1.0
import Webcam 1.0

/// The buttons at the toolbar's right end, each of which opens a pop-up.
Row {
    id: area

    readonly property alias backgroundButton: background
    readonly property alias gestureButton: gesture
    readonly property alias remoteButton: remote
    readonly property alias moreSettingButton: moreSetting

    signal backgroundClicked()
    signal gestureClicked()
    signal remoteClicked()
    signal moreSettingClicked()
    /// The pointer has come over a button with this tooltip; the text is empty when it leaves.
    signal hint(string text, Item button)

    spacing: 8

    component Opener: CustomButton {
        id: button

        required property string title
        /// Its name in the usage statistics.
        required property string usage

        enabled: Zeruzezera.camera !== null
        Accessible.name: title
        onMouseEntered: area.hint(title, button)
        onMouseExited: area.hint("", button)
        onMouseClicked: Zeruzezera.reportToolbarClickEvent(usage)
    }

    Opener {
        id: background
        objectName: "toolbarBackground"
        visible: Zeruzezera.camera?.can(Capability.VirtualCamera) ?? true
        enabled: VirtualCamInstall.supportVirtualCamera || Zeruzezera.camera === null
        title: TS.korTr("right_virtual_back")
        usage: "virtual background"
        imgtext: KorIcon.iconImage
        onMouseClicked: area.backgroundClicked()
    }
    Opener {
        id: gesture
        title: TS.korTr("right_more_gesture")
        usage: "gesture control"
        imgtext: KorIcon.iconHand
        onMouseClicked: area.gestureClicked()
    }
    Opener {
        id: remote
        objectName: "toolbarRemote"
        enabled: true
        checked: RemoteControl.webControl
        title: TS.korTr("remote_control")
        usage: "remote control"
        imgtext: KorIcon.iconARemotecontrol
        onMouseClicked: area.remoteClicked()
    }
    Opener {
        id: moreSetting
        objectName: "toolbarMoreSettings"
        title: TS.korTr("right_more_set")
        usage: "more setting"
        imgtext: KorIcon.iconGengduoshezhi
        onMouseClicked: area.moreSettingClicked()
    }
}
