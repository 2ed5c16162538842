import QtQuick
import KorTS 1.0
import KorUI 1.0
import KorViews 1.0
import Webcam 1.0
import "../custom"
import "../modules/virtual_camera"

/// The switch of the virtual camera, what it does to the picture now, and how it is used.
CustomPopup {
    id: popup

    component Status: WrappedText {
        leftPadding: KorUI.rightToLeft ? 0 : 12
        rightPadding: KorUI.rightToLeft ? 12 : 0
        color: KorUI.text01
        font.pixelSize: 13

        Rectangle {
            anchors.left: parent.left
            y: 8
            width: 4
            height: 4
            radius: 2
            color: KorUI.brandGreen
        }
    }
    component Explanation: WrappedText {
        color: KorUI.text03
    }

    width: 264
    margins: 8
    padding: 18
    focus: true

    contentItem: Column {
        spacing: 8

        DefGestureControl {
            objectName: "virtualCameraSwitch"
            width: parent.width
            height: 24
            enabled: Zeruzezera.camera !== null
            labelName: TS.korTr("vircam_switch")
            labelFont: Qt.font({ family: KorUI.fontFamily, pixelSize: 14, weight: Font.Medium })
            checked: Previewer.isVirtual
            Accessible.role: Accessible.CheckBox
            Accessible.name: labelName
            Accessible.checked: checked
            onToggle: {
                Previewer.isVirtual = !Previewer.isVirtual
                if (!Previewer.isVirtual)
                    return Previewer.preventRepeateOpen()
                popup.close()  // The notice says how to go on.
                Views.explainVirtualCamera()
            }
        }
        Explanation { text: TS.korTr("vircam_switch_tip") }
        Status {
            readonly property bool whiteboard: Zeruzezera.camera?.smartWhiteMode ?? false

            visible: Previewer.effectsSeen && (whiteboard || !VirtualZeruzezera.useVirtualParam
                                             && (VirtualZeruzezera.isBlurred || VirtualZeruzezera.isBackReplace))
            text: TS.korTr(whiteboard ? "vircam_smartboard_use" : "vircam_blur_use")
        }
        Status {
            visible: BeautyInfo.selectId !== -1
            text: TS.korTr("vircam_beaty_use")
        }
        Status {
            visible: BeautyTemplateInfo.selectId !== -1
            text: TS.korTr("vircam_beaty_template_use")
        }
        Status {
            visible: OverlayViewModel.enabled && OverlayViewModel.overlayAvailable
            text: TS.korTr("vircam_overlay_use")
        }
        Item {
            width: parent.width
            height: 13

            Rectangle {
                y: 6
                width: parent.width
                height: 1
                color: KorUI.border01
            }
        }
        GroupTitle { text: TS.korTr("vircam_tip") }
        Explanation { text: TS.korTr("vircam_tip_content1") }
        Explanation { text: TS.korTr(VirtualCamInstall.whyUnseen || "new_vircam_tip_content2") }
        Explanation { text: TS.korTr("vircam_tip_content3") }
    }
}
