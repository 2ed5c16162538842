pragma ComponentBehavior: Bound

import QtQuick
import QtQuick.Controls.Basic
import KorIcon 1.0
import KorTS 1.0
import KorUI 1.0
import Webcam 1.0
import "../../../custom"
import "../../virtual_camera"

/// The green screen's key colour and its four parameters.
CustomPopup {
    id: popup

    /// Only pure green and pure blue have values from the factory that are worth going back to.
    readonly property bool standardColor: Qt.colorEqual(VirtualZeruzezera.keyColor, "#00FF00")
                                          || Qt.colorEqual(VirtualZeruzezera.keyColor, "#0000FF")

    component Parameter: EffectSlider {
        /// The controller's property, and the translation key of its label.
        required property string name
        required property string key

        objectName: name
        width: parent.width
        labelText: TS.korTr(key)
        helpVisible: true
        helpText: TS.korTr(key + ".help")
        actual: VirtualZeruzezera[name]
        showDefaultMarker: popup.standardColor
        defaultValue: VirtualZeruzezera.chromaKeyDefaults[name]
        onChosen: strength => VirtualZeruzezera[name] = strength
    }

    width: 272
    margins: 4
    padding: 16
    focus: true
    closePolicy: VirtualZeruzezera.enableManualColorPicking ? Popup.NoAutoClose
                                                            : Popup.CloseOnEscape | Popup.CloseOnPressOutside

    contentItem: Column {
        spacing: 8

        Row {
            anchors.left: parent.left
            spacing: 4

            GroupTitle {
                width: implicitWidth
                height: 20
                text: TS.korTr("chroma.color")
                font { pixelSize: 14; weight: Font.Medium }
            }
            HelpMark {
                anchors.verticalCenter: parent.verticalCenter
                help: TS.korTr("chroma.manual.color.pick.tip")
            }
        }
        Row {
            anchors.left: parent.left
            height: KorUI.heightStandardBtn
            spacing: 6

            AbstractButton {
                id: swatch

                objectName: "keyColor"
                width: 50
                height: parent.height
                hoverEnabled: true
                Accessible.name: TS.korTr("chroma.color")
                onClicked: chooser.open()

                background: Rectangle {
                    radius: 6
                    color: swatch.hovered || swatch.visualFocus ? KorUI.block02 : KorUI.block01
                }

                Rectangle {
                    anchors { left: parent.left; leftMargin: 2 }
                    y: 2
                    width: 24
                    height: 24
                    radius: 4
                    color: VirtualZeruzezera.keyColor
                }
                KorIconText {
                    anchors { right: parent.right; rightMargin: 7; verticalCenter: parent.verticalCenter }
                    width: 10
                    height: 10
                    text: KorIcon.iconAArrowUpLine15
                    rotation: 180
                    colorNormal: KorUI.text03
                }
                ChooseColor {
                    id: chooser
                    y: swatch.height + 4
                }
            }
            IconButton {
                objectName: "takePipette"
                enabled: Previewer.previewing
                lit: VirtualZeruzezera.enableManualColorPicking
                text: TS.korTr("chroma.manual.color")
                glyph: KorIcon.iconAColorpicker
                onClicked: {
                    VirtualZeruzezera.colorPickPurpose = VirtualZeruzezera.KeyColor
                    VirtualZeruzezera.enableManualColorPicking = true
                    QmlHelper.reportGreenScreenPipetteClickEvent()
                }
            }
            CustomButton {
                objectName: "autoPickColor"
                enabled: Previewer.previewing
                text: TS.korTr("chroma.auto.color")
                font.pixelSize: 12
                bgColor: KorUI.brandGreen
                bgColorHover: KorUI.brandHover
                bgColorDisable: KorUI.block01
                txtColorDisable: KorUI.text04
                onClicked: ColorPicker.autoPickColor()
            }
        }
        Rectangle {
            width: parent.width
            height: 1
            color: KorUI.border01
        }
        GroupTitle {
            height: KorUI.heightStandardBtn
            text: TS.korTr("chroma.params")
            font { pixelSize: 14; weight: Font.Medium }

            IconButton {
                anchors.right: parent.right
                visible: popup.standardColor
                text: TS.korTr("chroma.params.reset")
                glyph: KorIcon.iconZhongzhi1
                onClicked: VirtualZeruzezera.resetParamsToCurrentColorDefault()
            }
        }
        Parameter { name: "similarity"; key: "chroma.intensity" }
        Parameter { name: "smoothness"; key: "chroma.edge.smooth" }
        Parameter { name: "spill"; key: "chroma.spill.remove" }
        Parameter { name: "edgeEnhancement"; key: "chroma.edge.enhance" }
    }
}
