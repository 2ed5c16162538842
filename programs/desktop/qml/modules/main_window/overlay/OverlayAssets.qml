pragma ComponentBehavior: Bound

import QtQuick
import KorIcon 1.0
import KorTS 1.0
import KorUI 1.0
import KorViews 1.0
import Webcam 1.0 as Webcam
import "../../../custom"
import "../../popup"

/// The content of the right panel's section of overlays: their list, and the buttons that add one and delete all.
Item {
    id: assets

    /// The right panel's area that scrolls.
    required property Flickable scroller

    readonly property bool usable: Webcam.OverlayViewModel.enabled && Webcam.OverlayViewModel.overlayAvailable
    readonly property bool dragging: list.dragging

    function addFile(file, isVideo) {
        const width = 240 / 1920, height = 135 / 1080  // For a file that doesn't tell its size.
        if (isVideo)
            Webcam.OverlayZeruzezera.addVideoOverlayToCanvas(file, 0.5, 0.5, width, height)
        else
            Webcam.OverlayZeruzezera.addImageOverlayToCanvas(file, 0.5, 0.5, width, height)
    }
    function clearAll() {
        const count = Webcam.OverlayZeruzezera.clearAllOverlays()
        if (count > 0)
            Views.notify("overlay_clear_%1_toast", { kind: "success", value: String(count), milliseconds: 3000 })
    }

    implicitHeight: content.height + (advice.visible ? advice.height : 0)
    onVisibleChanged: addMenu.close()
    onUsableChanged: {
        addMenu.close()
        clearQuestion.close()
        list.closePopups()
    }
    Component.onDestruction: Webcam.OverlayViewModel.overlayListEditing = false

    Column {
        id: content
        width: parent.width
        spacing: 4
        enabled: assets.usable
        opacity: enabled ? 1 : 0.38

        Behavior on opacity {
            NumberAnimation { duration: 120 }
        }

        Item {
            width: parent.width
            height: buttons.height

            CustomText {
                anchors { left: parent.left; right: buttons.left; verticalCenter: parent.verticalCenter }
                text: TS.korTr("overlay_control_assets_label")
                font.pixelSize: 13
                horizontalAlignment: Text.AlignLeft
                colorNormal: KorUI.text02
                truncatedToolTipEnabled: true
            }
            Row {
                id: buttons
                anchors { right: parent.right; rightMargin: -6 }
                spacing: 4

                IconButton {
                    visible: Webcam.OverlayViewModel.overlayCount > 0
                    text: TS.korTr("overlay_control_delete_tooltip")
                    glyph: KorIcon.iconClear
                    onClicked: clearQuestion.open()
                }
                IconButton {
                    id: add
                    objectName: "addOverlay"
                    text: TS.korTr("overlay_control_add_tooltip")
                    glyph: KorIcon.iconAdd
                    highlighted: addMenu.visible
                    onClicked: addMenu.visible = !addMenu.visible
                }
            }
        }
        OverlayList {
            id: list
            x: -8
            width: parent.width + 16
            scroller: assets.scroller
            onEditingChanged: Webcam.OverlayViewModel.overlayListEditing = editing
        }
    }
    // Not dimmed with the rest: it says why that is dimmed.
    CustomText {
        id: advice
        anchors.top: content.bottom
        width: parent.width
        topPadding: 20
        bottomPadding: 8
        visible: Webcam.OverlayViewModel.overlayCount === 0
        text: TS.korTr(assets.usable ? "overlay_control_empty_tooltip" : "overlay_control_disabled_tooltip")
        wrapMode: Text.Wrap
        colorNormal: assets.usable ? KorUI.text04 : KorUI.text02
    }
    HoverHandler { id: pointer }
    CustomToolTip {
        visible: pointer.hovered && !Webcam.OverlayViewModel.enabled
        yOffset: 44  // Above the section's title, so that the switch shows.
        delay: KorUI.durationToolTipDelay
        text: TS.korTr("overlay_control_disabled_tooltip")
    }

    CustomPopup {
        id: addMenu

        readonly property real panelBottom: assets.scroller.contentY + assets.scroller.height
        readonly property bool fitsBelow: visible && add.mapToItem(assets.scroller.contentItem, 0, add.height + 4).y + height
                                                     <= panelBottom

        function askForFile(forVideo) {
            close()
            fileDialog.open({ forVideo: forVideo })
        }

        parent: add
        x: KorUI.mirroredX(add.width - width, width, add.width)
        y: fitsBelow ? add.height + 4 : -height - 4
        width: 112
        padding: 4
        cusRadius: 8
        focus: true

        contentItem: Column {
            objectName: "addMenu"

            OverlayMenuRow {
                width: parent.width
                text: TS.korTr("text")
                glyph: KorIcon.iconText
                onClicked: {
                    addMenu.close()
                    Webcam.OverlayZeruzezera.addDefaultTextOverlay()
                }
            }
            OverlayMenuRow {
                width: parent.width
                text: TS.korTr("image")
                glyph: KorIcon.iconImage1
                onClicked: addMenu.askForFile(false)
            }
            OverlayMenuRow {
                width: parent.width
                text: TS.korTr("video")
                glyph: KorIcon.iconVideo
                onClicked: addMenu.askForFile(true)
            }
        }
    }
    LazyPopup {
        id: fileDialog
        secondary: false

        OverlayFileDialog {
            onAccepted: assets.addFile(String(file), forVideo)
        }
    }
    LazyPopup {
        id: clearQuestion

        QuestionPop {
            titleStr: TS.korTr("overlay_control_clear_all_title")
            description: TS.korTr("overlay_control_clear_%1_description").arg(Webcam.OverlayViewModel.overlayCount)
            okText: TS.korTr("overlay_control_clear_all_ok")
            destroys: true
            onConfirmed: assets.clearAll()
        }
    }
}
