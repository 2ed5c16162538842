pragma ComponentBehavior: Bound

import QtQuick
import QtQuick.Layouts
import KorTS 1.0
import KorUI 1.0
import KorViews 1.0
import Webcam 1.0
import "../others"
import "about"

/// The page that leads to the logs of the program and of the active camera, and to their upload.
PreferencePage {
    id: page

    readonly property CameraKorva camera: Zeruzezera.camera

    function link(target, words) {
        const color = KorUI.isLightMode ? "#00B26B" : "#0FB874"
        return `<a href="${target}" style="color: ${color}; text-decoration: none">${words}</a>`
    }

    /// The ways to reach the support. Only what has an address is a link.
    function contacts() {
        const mail = QmlHelper.getSupportMail()
        const service = TS.korTr("customer_service")
        return (mail === "" ? "" : link("mail", mail) + TS.korTr("or_contact"))
               + (Website.isSetUp ? link("page", service) : service)
    }

    /// Where one kind of logs is to be had, and whom to send it to.
    component Source: RowLayout {
        id: source

        property string picture
        property string title
        /// The beginning of the description, which goes on with the ways to reach the support.
        property string advice
        property string action

        signal clicked()

        spacing: 12

        Image {
            Layout.preferredWidth: 48
            Layout.preferredHeight: 48
            Layout.alignment: Qt.AlignTop
            source: source.picture
            mipmap: true
        }
        Column {
            Layout.fillWidth: true
            spacing: 8

            Text {
                width: parent.width
                text: source.title
                textFormat: Text.PlainText
                wrapMode: Text.Wrap
                color: KorUI.text01
                font { family: KorUI.fontFamily; pixelSize: 14; weight: Font.Medium }
            }
            Text {
                id: description
                objectName: "description"
                width: parent.width
                bottomPadding: 4
                text: source.advice + page.contacts() + TS.korTr("help_locate_resolve_issue")
                textFormat: Text.RichText
                wrapMode: Text.Wrap
                color: KorUI.text03
                font { family: KorUI.fontFamily; pixelSize: 12 }
                onLinkActivated: target => target === "mail" ? QmlHelper.openSupportMail()
                                                             : Website.open(Website.customerServicePath)

                HoverHandler { cursorShape: description.hoveredLink ? Qt.PointingHandCursor : Qt.ArrowCursor }
            }
            DialogButton {
                anchors.left: parent.left
                text: source.action
                onClicked: source.clicked()
            }
        }
    }

    AboutCard {
        Source {
            picture: "qrc:/image/logo_image"
            title: TS.korTr("set_report_Issue_pc_client")
            advice: TS.korTr("set_tutorial_get_log_pc")
            action: TS.korTr("set_retrieve_client_logs_button")
            onClicked: Zeruzezera.openLogFolder()
        }
        AboutDivider { visible: page.camera !== null }
        Source {
            visible: page.camera !== null
            picture: page.camera ? Zeruzezera.getCameraImage(page.camera.GetCameraType()) : ""
            title: TS.korTr("set_report_issue_with%1").arg(page.camera?.displayName ?? "")
            advice: TS.korTr("set_tutorial_get_log_device").arg(page.camera?.casingName ?? "")
            action: TS.korTr("set_retrieve_device_logs")
            onClicked: Views.cameraLogPop.open()
        }
    }

    DialogButton {
        width: parent.width
        text: TS.korTr("upload_log")
        onClicked: Views.uploadLogPop.open()
    }
}
