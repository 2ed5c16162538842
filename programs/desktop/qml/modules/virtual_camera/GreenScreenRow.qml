pragma ComponentBehavior: Bound

import QtQuick
import KorIcon 1.0
import KorTS 1.0
import KorUI 1.0
import KorViews 1.0
import Webcam 1.0
import "../../custom"
import "../main_window/tabs"

/// The check box of the green screen, with its help and the button for its settings.
Item {
    id: row

    required property EffectChoices choices

    readonly property bool replacing: VirtualZeruzezera.isBackReplace && Previewer.effectsSeen
    /// The translation key of why the box is disabled; empty when there is nothing to say.
    readonly property string obstacle: {
        if (!VirtualZeruzezera.computerSupportChromeKey)
            return "disable.chroma.cutout.computer.config.tip"
        if (choices.modeInKeys !== "")
            return `toast_${choices.modeInKeys}_exit_back`
        if (VirtualZeruzezera.supportChromaKey)
            return "chroma.cutout.tip1"
        return Previewer.is4k ? "disable.chroma.cutout.tip" : ""
    }

    /// Whether a pop-up of this height fits into the window above the row.
    function hasRoomAbove(height) {
        return mapToItem(null, 0, 0).y > height + 8
    }

    implicitHeight: KorUI.heightStandardBtn

    Item {
        id: choice
        anchors.left: parent.left
        width: box.width
        height: parent.height

        KorMultiCheckBox {
            id: box
            objectName: "greenScreenBox"
            height: parent.height
            text: TS.korTr("chroma.cutout")
            txtVisble: true
            spacing: 8
            focusPolicy: Qt.TabFocus
            enabled: row.replacing && VirtualZeruzezera.supportChromaKey
            opacity: enabled ? 1 : 0.5
            checkable: false
            checked: VirtualZeruzezera.chromaKeyEnabled
            nextCheckState: () => box.checkState
            onClicked: {
                QmlHelper.reportGreenScreenToggleClickEvent(!VirtualZeruzezera.chromaKeyEnabled)
                if (VirtualZeruzezera.chromaKeyEnabled)
                    VirtualZeruzezera.chromaKeyEnabled = false
                else
                    Views.openGreenScreenCutoutPop.open()
            }
        }
        Hint { text: box.enabled || row.obstacle === "" ? "" : TS.korTr(row.obstacle) }
    }
    HelpMark {
        objectName: "greenScreenHelp"
        anchors { left: choice.right; leftMargin: 6; verticalCenter: parent.verticalCenter }
        Accessible.description: TS.korTr("chroma.cutout.tip2")
        onHoveredChanged: example.setShown(hovered)
    }
    IconButton {
        id: settingsButton
        objectName: "greenScreenSettings"
        anchors { right: parent.right; verticalCenter: parent.verticalCenter }
        visible: VirtualZeruzezera.chromaKeyEnabled && row.replacing
        text: TS.korTr("chroma.cutout.set.tip")
        glyph: KorIcon.iconGengduoshezhi
        highlighted: settings.shown
        onVisibleChanged: settings.close()
        onClicked: {
            QmlHelper.reportGreenScreenSettingClickEvent()
            settings.setShown(!settings.shown)
        }
    }

    LazyPopup {
        id: example
        secondary: false

        CustomPopup {
            x: (row.width - width) / 2
            y: row.hasRoomAbove(height) ? -height - 4 : row.height + 4
            width: 320
            margins: 8
            padding: 12
            dim: false

            contentItem: Column {
                spacing: 10

                AnimatedImage {
                    width: parent.width
                    height: 180
                    source: visible ? "qrc:/image/images/chroma_demo.webp" : ""
                    cache: false
                    layer.enabled: GraphicsInfo.api !== GraphicsInfo.Software
                    layer.effect: RoundMask { corner: 8 }
                }
                WrappedText { text: TS.korTr("chroma.cutout.tip2") }
            }
        }
    }
    LazyPopup {
        id: settings
        secondary: false

        GreenScreenSet {
            parent: settingsButton
            x: KorUI.mirroredX(settingsButton.width - width + 16, width, settingsButton.width)
            y: row.hasRoomAbove(height) ? -height - 4 : settingsButton.height + 4
        }
    }
    Connections {
        target: Zeruzezera

        function onCameraChanged() { settings.close() }
    }
}
