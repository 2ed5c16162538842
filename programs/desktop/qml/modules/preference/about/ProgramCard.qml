import QtQuick
import QtQuick.Layouts
import KorTS 1.0
import Webcam 1.0
import "../../../custom"
import "../../others"

/// The program's version and its update, the virtual camera's installation, usage data and the legal texts.
AboutCard {
    id: card

    readonly property bool hasUpdate: AppUpgradeTask.state === AppUpgradeTask.FoundNew
    /// Empty unless it is unknown whether there is an update. A failed check leaves the task in its first state.
    readonly property string whyUnchecked: {
        if (!AppUpgradeTask.hasService)
            return TS.korTr("no_update_service_set_up")
        return AppUpgradeTask.state === AppUpgradeTask.None ? TS.korTr("update_check_failed") : ""
    }
    readonly property bool offersVirtualCamera: VirtualCamInstall.supportVirtualCamera
                                                && (Zeruzezera.camera?.can(Capability.VirtualCamera) ?? false)

    /// The user wants the virtual camera removed.
    signal uninstallClicked()

    component Link: AboutLink {
        width: Math.min(implicitWidth, parent.width)
        leftPadding: mirrored ? 20 : 0
        rightPadding: mirrored ? 0 : 20
    }

    ProductLine {
        picture: "qrc:/image/logo_image"
        title: Settings.appName()
        description: Settings.getVersion() + (card.whyUnchecked && "\n" + card.whyUnchecked)
    }
    AboutDivider { visible: card.hasUpdate }
    UpdateRow {
        visible: card.hasUpdate
        heading: TS.korTr("set_new_version %1").arg(AppUpgradeTask.updateVersion)
        lines: AppUpgradeTask.updateNotes
        onUpdateClicked: AppUpgradeTask.checkNewVersion()
    }
    AboutDivider { visible: card.offersVirtualCamera }
    ProductLine {
        visible: card.offersVirtualCamera
        title: TS.korTr("Korvel Virtual Camera")
        description: TS.korTr(VirtualCamInstall.whyUnseen
                              || (VirtualCamInstall.hasVirtualCamera ? "new_how_to_use_virtual_camera"
                                                                     : "install_virtualcam_mac_restart_app_content2"))

        DialogButton {
            objectName: "virtualCameraSetup"
            text: VirtualCamInstall.hasVirtualCamera ? TS.korTr("virtual_unInstall") : TS.korTr("virtual_install")
            onClicked: VirtualCamInstall.hasVirtualCamera ? card.uninstallClicked() : VirtualCamInstall.installVcam()
        }
    }
    AboutDivider {}
    KorMultiCheckBox {
        Layout.fillWidth: true
        Layout.maximumWidth: implicitWidth
        text: TS.korTr("moreset_about_helpme")
        txtVisble: true
        focusPolicy: Qt.TabFocus
        checked: Settings.enableReportData
        onToggled: {
            Settings.enableReportData = checked
            QmlHelper.reportWhetherAllowDataCollectionEvent(true, checked)
        }
    }
    Flow {
        Layout.fillWidth: true
        Layout.topMargin: -4
        spacing: 4

        Link {
            visible: Website.isSetUp
            text: TS.korTr("moreset_about_privacy")
            onClicked: AppUpgradeTask.onPrivacyPolicyBtnClick()
        }
        Link {
            visible: Website.isSetUp
            text: TS.korTr("moreset_about_privacy_head_body")
            onClicked: AppUpgradeTask.onHeadDetection()
        }
        Link {
            visible: Website.isSetUp
            text: TS.korTr("moreset_about_UserAgreement")
            onClicked: AppUpgradeTask.onUserAgreement()
        }
        Link {
            visible: Website.isSetUp
            text: TS.korTr("privacy_agreement_link_text_about")
            onClicked: Website.openLegalPage(Website.PrivacyAgreement)
        }
        Link {
            text: TS.korTr("moreset_about_privacy_font")
            onClicked: QmlHelper.openLegalNotice()
        }
        Link {
            text: TS.korTr("open_source_licenses")
            onClicked: Zeruzezera.openThirdPartyLicense()
        }
        Link {
            text: TS.korTr("open_log_folder")
            onClicked: Zeruzezera.openLogFolder()
        }
    }
}
