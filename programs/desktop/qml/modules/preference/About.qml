pragma ComponentBehavior: Bound

import QtQuick
import KorIcon 1.0
import KorUI 1.0
import KorViews 1.0
import Webcam 1.0
import "../../custom"
import "../cuspopup"
import "../popup"
import "about"

/// The page that tells of the program and of each connected camera. Of several cameras each has a page of its own.
PreferencePage {
    id: page

    /// The place in the list of the camera whose page shows; -1 for the overview.
    property int openedCamera: -1
    property string openedName
    readonly property bool enterUpdateSettings: openedCamera >= 0

    function openCamera(index, name) {
        Zeruzezera.selectCameraUpdate(index)
        openedName = name
        openedCamera = index
    }

    function updateFirmware() {
        FWTask.downloadFirmware()
        Views.upgradeWin.open()
        Views.softwareSettings.close()
    }

    onOpenedCameraChanged: scrollToTop()
    onVisibleChanged: {
        if (visible)
            QmlHelper.reportShowAboutCollectionWinEvent(true)
        else
            openedCamera = -1  // Meanwhile the firmware task may turn to another camera.
    }

    ProgramCard {
        visible: !page.enterUpdateSettings
        onUninstallClicked: removal.open()
    }
    CustomButton {
        objectName: "backToOverview"
        anchors.left: parent.left
        visible: page.enterUpdateSettings
        leftPadding: mirrored ? 0 : 20
        rightPadding: mirrored ? 20 : 0
        textPadding: 4
        text: page.openedName
        txtColor: KorUI.text01
        bgColorHover: KorUI.block01
        font.weight: Font.Medium
        onClicked: page.openedCamera = -1

        KorIconText {
            anchors { left: parent.left; leftMargin: 4; verticalCenter: parent.verticalCenter }
            width: 12
            height: 12
            rotation: KorUI.rightToLeft ? 90 : -90
            text: KorIcon.iconAArrowUpLine15
            colorNormal: KorUI.text01
        }
    }
    Repeater {
        model: CameraDeviceInfo

        CameraCard {
            visible: !page.enterUpdateSettings || page.openedCamera === cameraIndex
            detailed: page.enterUpdateSettings || Zeruzezera.cameraSize === 1
            foldsNotes: !page.enterUpdateSettings
            onChosen: page.openCamera(cameraIndex, cameraName)
            onUpdateClicked: page.updateFirmware()
            onResetClicked: resetSetting.open({ index: cameraIndex })
        }
    }

    Connections {
        target: Zeruzezera

        // A place in the list may be another camera's now.
        function onCameraListChanged() {
            resetSetting.close()
            page.openedCamera = -1
        }
        function onCameraChanged() { page.openedCamera = -1 }
    }
    LazyPopup {
        id: removal
        parent: page

        VirtualCameraUnInstallerPop {}
    }
    LazyPopup {
        id: resetSetting
        parent: page

        ResetFactoryPop {}
    }
}
