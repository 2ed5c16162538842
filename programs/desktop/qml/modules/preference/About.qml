pragma ComponentBehavior: Bound

import QtQuick
import QtQuick.Layouts
import KorTS 1.0
import KorUI 1.0
import Webcam 1.0
import "../../custom"
import "../cuspopup"
import "../popup"

/// The page that tells of the program and of each connected camera.
PreferencePage {
    id: page

    signal closeSetting()

    onVisibleChanged: {
        if (visible)
            QmlHelper.reportShowAboutCollectionWinEvent(true)
    }

    component Card: Rectangle {
        default property alias rows: column.data

        width: parent.width
        height: column.height + 2 * column.y
        radius: 12
        color: "transparent"
        border { width: 1; color: KorUI.border01 }

        data: ColumnLayout {
            id: column
            x: 16
            y: 16
            width: parent.width - 2 * x
            spacing: 16
        }
    }
    /// A title with a description below, perhaps after a picture; what is put into it follows on the right.
    component Line: RowLayout {
        id: line

        property string picture
        property string title
        property string description

        spacing: 12

        Image {
            Layout.preferredWidth: 48
            Layout.preferredHeight: 48
            visible: line.picture !== ""
            source: line.picture
            mipmap: true
        }
        Column {
            Layout.fillWidth: true
            spacing: 4

            Text {
                width: parent.width
                text: line.title
                textFormat: Text.PlainText
                elide: Text.ElideRight
                color: KorUI.text01
                font { family: KorUI.fontFamily; pixelSize: 14; weight: Font.Medium }
            }
            Text {
                width: parent.width
                visible: text !== ""
                text: line.description
                textFormat: Text.PlainText
                wrapMode: Text.Wrap
                color: KorUI.text03
                font { family: KorUI.fontFamily; pixelSize: 12 }
            }
        }
    }
    component Divider: Rectangle {
        Layout.fillWidth: true
        implicitHeight: 1
        color: KorUI.border01
    }
    component Action: CustomButton {
        implicitWidth: Math.max(96, implicitContentWidth)
        implicitHeight: 36
        font.pixelSize: 13
        bgRadius: 10
        bgColor: KorUI.block02
        bgColorHover: KorUI.block03
        txtColor: KorUI.text01
    }
    component Link: CustomButton {
        implicitHeight: 20
        textPadding: 0
        font.pixelSize: 12
        txtColor: KorUI.brandText
        txtColorHover: KorUI.brandGreen

        HoverHandler { cursorShape: Qt.PointingHandCursor }
    }

    Card {
        Line {
            picture: "qrc:/image/logo_image"
            title: Settings.appName()
            description: Settings.getVersion()
        }
        Divider {}
        KorMultiCheckBox {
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
            spacing: 24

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

    Card {
        Line {
            title: TS.korTr("virtual_camera")
            description: TS.korTr("vircam_switch_tip")

            Action {
                objectName: "virtualCameraSetup"
                text: TS.korTr(VirtualCamInstall.hasVirtualCamera ? "virtual_unInstall" : "virtual_install")
                onClicked: VirtualCamInstall.hasVirtualCamera ? removal.open() : VirtualCamInstall.installVcam()
            }
        }
    }

    Repeater {
        model: CameraDeviceInfo

        Card {
            id: device

            required property int cameraIndex
            required property int cameratype
            required property string cameraName
            required property string cameraSerial
            required property string cameraVersion

            Line {
                picture: Zeruzezera.getCameraImage(device.cameratype)
                title: device.cameraName
                description: TS.korTr("serial_number") + device.cameraSerial + "\n"
                             + TS.korTr("fw_version") + device.cameraVersion
            }
            Divider {}
            Line {
                title: TS.korTr("restore_factory_set")

                Action {
                    text: TS.korTr("factory_reset_button")
                    onClicked: resetSetting.open({ index: device.cameraIndex })
                }
            }
        }
    }

    // The place in the list, for which the question was asked, may be another camera's now.
    Connections {
        target: Zeruzezera
        function onCameraListChanged() { resetSetting.close() }
    }
    LazyPopup {
        id: removal
        parent: page

        VirtualCameraUnInstallerPop {}
    }
    LazyPopup {
        id: resetSetting
        parent: page

        ResetFactoryPop {
            onCloseMoreSettings: page.closeSetting()
        }
    }
}
