import QtQuick
import QtQuick.Controls.Basic
import KorTS 1.0
import KorUI 1.0
import KorViews 1.0
import Webcam 1.0 as Webcam
import "../controls"
import "../main_window/tabs"
import "../presets"

/// The right panel of the main window: the active camera, its presets, and a section for each group of settings.
Item {
    id: panel

    readonly property Webcam.CameraKorva camera: Webcam.Zeruzezera.camera
    readonly property bool inPrivacy: camera?.privacyModeChecked ?? false

    function openPtzControl() {
        ptzSection.expand()
    }

    onCameraChanged: if (camera) openPtzControl()
    onVisibleChanged: if (!visible) Views.moreGesturePop.close()

    RightSettingTopBar {
        id: topBar
        width: parent.width
    }

    PrivacyPlaceholder {
        anchors { centerIn: parent; verticalCenterOffset: topBar.height / 2 }
        width: parent.width - 40
        visible: panel.inPrivacy
    }

    Column {
        id: presetArea
        anchors.top: topBar.bottom
        width: parent.width
        visible: !panel.inPrivacy

        PresetPanel {
            objectName: "presetArea"
            x: 20
            width: parent.width - 2 * x
        }
        Divider {}
    }

    Flickable {
        id: scroller
        anchors { top: presetArea.bottom; bottom: parent.bottom }
        width: parent.width
        visible: !panel.inPrivacy
        clip: true
        contentHeight: sections.height
        boundsBehavior: Flickable.StopAtBounds
        flickDeceleration: KorUI.flickDeceleration
        interactive: contentHeight > height && !Webcam.Zeruzezera.hasSecondaryPopup && !ptzSection.item?.dragging
                     && !overlaySection.item?.dragging

        ScrollBar.vertical: ScrollBar {
            padding: 0
            rightPadding: 4
            policy: scroller.contentHeight > scroller.height ? ScrollBar.AlwaysOn : ScrollBar.AlwaysOff
            background: null
            contentItem: Rectangle {
                implicitWidth: 6
                radius: 3
                color: KorUI.border02
            }
        }

        ButtonGroup { id: oneOpen }

        Column {
            id: sections
            width: scroller.width

            PanelSection {
                id: ptzSection
                objectName: "ptzPane"
                group: oneOpen
                title: TS.korTr("ptz.control")
                hasReset: true
                canReset: Webcam.PtzZeruzezera.enablePanTilt
                content: PtzPane {}
                onReset: item?.returnHome()
            }
            EffectControl { group: oneOpen }
            PanelSection {
                objectName: "imageSection"
                group: oneOpen
                title: TS.korTr("image_control")
                hasReset: true
                onReset: Webcam.ImageParamZeruzezera.resetImageSettings()
                content: ImageScreen {}
            }
            OverlayControl {
                id: overlaySection
                group: oneOpen
                scroller: scroller
            }
        }
    }
}
