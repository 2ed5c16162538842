pragma ComponentBehavior: Bound

import QtQuick
import KorTS 1.0
import KorUI 1.0
import KorViews 1.0
import Webcam 1.0 as Webcam
import "../custom"
import "../modules/cuspopup"
import "../modules/popup"
import "../modules/qqr"

/// The pop-ups of the remote control.
Item {
    id: feature

    /// The question stands in the code's place while the firewall is closed. Its answer may come at any time.
    function followFirewall() {
        const [shown, due] = Webcam.RemoteControl.firewallClosed ? [code, firewall] : [firewall, code]
        if (!shown.shown)
            return
        shown.close()
        due.open()
    }

    Connections {
        target: Webcam.RemoteControl

        function onFirewallChanged() { feature.followFirewall() }
        function onOpenPrivacyModeWithH5() { Views.exitprivacyMsg.guard("remote") }
        function onUncoveringCameraRequested(place) { otherCamera.openInFront({ place }) }
        // Who has asked is gone, or another phone has taken over.
        function onWebControlChanged() { Views.takeBack("remote") }
    }

    LazyPopup {
        id: code
        name: "qrCodeDialog"
        onShownChanged: if (shown)
            Qt.callLater(feature.followFirewall)  // qmllint disable type

        QRCodeDialog {
            x: KorUI.mirroredX(feature.width - width - 8, width, feature.width)
            y: 129
            ratio: Math.max(feature.width / 1440, feature.height / 758)
        }
    }
    LazyPopup {
        id: firewall
        name: "firewallAllowPop"
        FirewallAllowPop {}
    }
    LazyPopup {
        id: otherCamera

        // The hidden camera stays hidden.
        QuestionPop {
            property int place: -1
            readonly property bool isHidden: Webcam.VirtualZeruzezera.privacyKept
                                             || Webcam.Zeruzezera.camera?.privacyModeChecked === true

            usageFuc: "remote"
            titleStr: TS.korTr("remote_other_camera")
            okText: TS.korTr("pop_firewall_allow_it")
            description: Webcam.VirtualZeruzezera.privacyKept ? TS.korTr("privacy_kept") : ""
            onIsHiddenChanged: if (!isHidden) takeBack()
            onConfirmed: Webcam.Zeruzezera.cameraRequested(place, "remote")
        }
    }
}
