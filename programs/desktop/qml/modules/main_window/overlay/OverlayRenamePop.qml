import QtQuick
import QtQuick.Controls.Basic
import KorIcon 1.0
import KorTS 1.0
import KorUI 1.0
import Webcam 1.0 as Webcam
import "../../../custom"
import "../../popup"

/// Asks for an overlay's new name.
QuestionPop {
    id: box

    property int overlayId: -1
    property alias name: field.text

    readonly property int maxNameLength: 32

    titleStr: TS.korTr("overlay_control_rename_title")
    okText: TS.korTr("Confirm")
    cancelText: TS.korTr("Cancel")
    okEnabled: name.trim() !== ""
    okColorDisable: KorUI.block02
    onOpened: {
        field.forceActiveFocus()
        field.selectAll()
    }
    onConfirmed: Webcam.OverlayZeruzezera.updateOverlayName(overlayId, name.trim())

    fields: Column {
        width: box.width - 64
        spacing: 8

        CustomText {
            anchors.left: parent.left
            text: TS.korTr("overlay_control_rename_name_label")
            font.pixelSize: 13
            colorNormal: KorUI.text02
        }
        TextField {
            id: field
            objectName: "overlayName"
            width: parent.width
            height: 40
            leftPadding: KorUI.rightToLeft ? 40 : 12
            rightPadding: KorUI.rightToLeft ? 12 : 40
            maximumLength: box.maxNameLength
            placeholderText: TS.korTr("overlay_control_rename_placeholder")
            placeholderTextColor: KorUI.text05
            color: KorUI.text01
            selectionColor: Qt.alpha(KorUI.brandGreen, 0.3)
            selectedTextColor: KorUI.text01
            font { family: KorUI.fontFamily; pixelSize: 14 }
            horizontalAlignment: Text.AlignLeft
            verticalAlignment: Text.AlignVCenter
            Accessible.name: TS.korTr("overlay_control_rename_name_label")
            onAccepted: if (box.okEnabled) box.okClicked()

            background: Rectangle {
                radius: KorUI.radiusStandard
                color: KorUI.block01
                border { width: 1; color: !box.okEnabled ? KorUI.error : field.activeFocus ? KorUI.brandGreen : "transparent" }
            }

            IconButton {
                anchors { right: parent.right; rightMargin: 6; verticalCenter: parent.verticalCenter }
                visible: field.length > 0
                text: TS.korTr("overlay_control_rename_clear")
                glyph: KorIcon.iconShibaizhuangtai
                onClicked: field.clear()
            }
        }
        CustomText {
            anchors.left: parent.left
            height: 16
            text: !box.okEnabled ? TS.korTr("overlay_control_rename_empty_error")
                : field.length >= box.maxNameLength ? TS.korTr("overlay_control_rename_length_error") : " "
            colorNormal: KorUI.error
        }
    }
}
