pragma ComponentBehavior: Bound

import QtQuick
import KorViews 1.0
import Webcam 1.0
import "../custom"
import "../modules/main_window"
import "../modules/meeting"
import "../modules/popup"

/// The pop-ups of the user's account and of what a service would offer to it, and the signals that open them.
Item {
    id: feature

    required property TopBarWin topWin
    /// No benefit is offered before the first camera's entrance is over.
    required property bool coldStartPlayed
    /// The pop-ups about the benefit that have come by themselves since the active camera did.
    property var shownForCamera: []

    function openOncePerCamera(popup) {
        if (!coldStartPlayed || shownForCamera.includes(popup))
            return
        shownForCamera.push(popup)
        popup.open()
    }

    function offerBenefit() {
        if (UserInformation.canGrant && Zeruzezera.camera)
            openOncePerCamera(benefit)
    }

    onColdStartPlayedChanged: offerBenefit()

    Connections {
        target: feature.topWin

        function onAccountClicked() {
            if (UserInformation.enableLogin)
                account.setShown(!account.shown)
            else if (Settings.isFirstTimeLogin)
                login.open()
            else
                UserInformation.goToWebLogin()
        }
    }
    Connections {
        target: AiRecordingViewModel

        function onAiRecordingNotLogin() { login.openInFront() }
        function onAiRecordingVersionSlow() { oldVersion.openInFront() }
        function onAiRecordingNotMember() { notMember.openInFront() }
    }
    Connections {
        target: UserInformation

        function onLoginFailed() { Views.notify("login_failed", { kind: "failure" }) }
        function onCanGrantChanged() { feature.offerBenefit() }
        function onClaimBenefitsSuccess() { feature.openOncePerCamera(claimed) }
        function onClaimBenefitsSuccessFailed() { notClaimed.open() }
    }
    Connections {
        target: Zeruzezera

        function onCameraChanged() {
            if (Zeruzezera.camera)
                feature.shownForCamera = []
            else
                benefit.close()
        }
    }

    LazyPopup {
        id: account
        parent: feature.topWin.loginButton
        secondary: false
        onShownChanged: feature.topWin.loginButton.expanded = shown

        UserInformationPopup {
            onOpenClaimBenefitsPopup: benefit.open()
            onLogoutClicked: AiRecordingViewModel.uploadProcessorCount > 0 ? uploadLogout.open() : UserInformation.logout()
        }
    }

    LazyMessageBox { id: oldVersion; titleKey: "airecording.version_slow"; textKey: "airecording.version_slow_text" }
    LazyMessageBox { id: notMember; titleKey: "airecording.not_member"; textKey: "airecording.not_member_text" }
    LazyMessageBox { id: claimed; titleKey: "benefit_claimed"; textKey: "benefit_claimed_text" }
    LazyMessageBox { id: notClaimed; titleKey: "benefit_failed"; textKey: "benefit_failed_text" }
    LazyMessageBox {
        id: login
        titleKey: "login_title"; textKey: "login_text"; actionKey: "login"
        onConfirmed: UserInformation.goToWebLogin()
    }
    LazyMessageBox {
        id: uploadLogout; name: "aiRecordingUploadLogoutPopup"
        titleKey: "airecording.upload_logout"; textKey: "airecording.upload_logout_text"; actionKey: "logout"
        onConfirmed: UserInformation.logout()
    }
    LazyMessageBox {
        id: benefit
        titleKey: "benefit"; textKey: "benefit_text"; actionKey: "benefit_claim"
        onConfirmed: UserInformation.GrantVztBenefit()
    }
}
