import QtQuick
import QtQuick.Controls.Basic
import QtQuick.Layouts
import KorIcon 1.0
import KorTS 1.0
import KorUI 1.0
import Webcam 1.0
import "../../../custom"
import "../../others"

/// One row of CameraDeviceInfo: the camera with its firmware's update and its reset, or only an entry that leads there.
AboutCard {
    id: card

    required property int cameraIndex
    required property int cameratype
    required property string cameraName
    required property string cameraSerial
    required property string cameraVersion
    required property string cameraNewVersion
    required property var cameraUpdateNotes
    required property bool cameraUpdate
    required property bool cameraUpgrade

    /// False makes it an entry of a list.
    property bool detailed: true
    /// Long notes show only their beginning at first.
    property alias foldsNotes: update.folds

    readonly property bool hasNewFirmware: cameraUpdate || cameraUpgrade
    /// FWTask follows the camera whose details are shown. Without a service, the program's card says so.
    readonly property bool checkFailed: detailed && AppUpgradeTask.hasService && FWTask.state === FWTask.CheckFailed

    signal chosen()
    signal updateClicked()
    signal resetClicked()

    color: entry.hovered ? KorUI.block01 : "transparent"

    ProductLine {
        picture: Zeruzezera.getCameraImage(card.cameratype)
        title: card.cameraName
        description: TS.korTr("serial_number") + card.cameraSerial + "\n" + TS.korTr("fw_version") + card.cameraVersion
                     + (card.checkFailed ? "\n" + TS.korTr("firmware_check_failed") : "")

        Rectangle {
            objectName: "redDot"
            implicitWidth: 6
            implicitHeight: 6
            radius: 3
            // Made visible later, it would get no place in the layout.
            opacity: !card.detailed && card.hasNewFirmware ? 1 : 0
            color: KorUI.error
        }
        KorIconText {
            Layout.preferredWidth: 12
            Layout.preferredHeight: 12
            visible: !card.detailed
            rotation: KorUI.rightToLeft ? -90 : 90
            text: KorIcon.iconAArrowUpLine15
            colorNormal: KorUI.text03
        }
    }
    AboutDivider { visible: update.visible }
    UpdateRow {
        id: update
        visible: card.detailed && card.hasNewFirmware && FWTask.updateWaits
        heading: TS.korTr("update_version") + card.cameraNewVersion
        lines: card.cameraUpdateNotes
        onUpdateClicked: card.updateClicked()
    }
    AboutDivider { visible: card.detailed }
    ProductLine {
        visible: card.detailed
        title: TS.korTr("restore_factory_set")

        DialogButton {
            text: TS.korTr("factory_reset_button")
            onClicked: card.resetClicked()
        }
    }

    // It covers the whole card, and so is none of its rows.
    readonly property AbstractButton entry: AbstractButton {
        parent: card
        width: card.width
        height: card.height
        visible: !card.detailed
        Accessible.name: card.cameraName
        onClicked: card.chosen()

        background: Rectangle {
            radius: card.radius
            color: "transparent"
            border { width: card.entry.visualFocus ? 1 : 0; color: KorUI.brandGreen }
        }
    }
}
