import QtQuick
import QtQuick.Layouts
import Qt.labs.platform as Platform
import KorTS 1.0
import KorUI 1.0
import Webcam 1.0
import "../../custom"
import "../../def"
import "../others"
import "../preference"

/// The developers' switches, which speak the developers' language, and the upgrade of a camera from a file.
Window {
    id: panel

    readonly property CameraKorva camera: Zeruzezera.camera

    title: TS.korTr("Develop")
    width: 500
    height: 400
    minimumWidth: 400
    flags: Qt.Dialog
    modality: Qt.ApplicationModal
    color: KorUI.bg02

    /// A switch that shows and flips one property of an object.
    component Flag: DefSwitch {
        required property var owner
        required property string name

        width: parent.width
        checked: owner?.[name] ?? false
        Accessible.role: Accessible.CheckBox
        Accessible.name: labelName
        onToggle: owner[name] = !checked
    }
    component Choice: DefCombox {
        width: parent.width
        Accessible.name: labelName
    }

    PreferencePage {
        objectName: "developPage"
        anchors.fill: parent

        Flag { labelName: "打印帧率"; owner: Develop; name: "showFPS" }
        Flag { labelName: "显示调试UI"; owner: Develop; name: "showUI" }
        Flag { labelName: "切换测试服务器环境"; owner: Develop; name: "useTestServer" }
        Choice {
            labelName: "AI服务后端环境"
            combo.model: ["测试", "预发布", "生产"]
            combo.currentIndex: Develop.aiServiceEnvironment
            combo.onActivated: index => Develop.aiServiceEnvironment = index
        }
        Flag { labelName: "使用算法对齐"; owner: Develop; name: "useAlgoAlign" }
        Choice {
            readonly property int step: 10

            labelName: "音频对齐延迟"
            combo.model: Array.from({ length: 15 }, (_, index) => `${(index + 1) * step} ms`)
            combo.currentIndex: Develop.audioAlignDelay / step - 1
            combo.onActivated: index => Develop.audioAlignDelay = (index + 1) * step
        }
        Flag { labelName: "保存重采样PCM文件"; owner: Develop; name: "enableResampledPcmDebug" }
        Flag { labelName: "打印轮询参数"; owner: Develop; name: "printParamsFromCamera" }
        Flag { labelName: "显示追踪目标(相机内)"; owner: Develop; name: "showTrackingRect" }
        Flag { labelName: "显示追踪目标(客户端)"; owner: Develop; name: "showTrackingRectInApp" }
        Flag { labelName: "算法检测追踪目标"; owner: Develop; name: "showAlgoDetectTrackingRect" }
        Flag { labelName: "埋点上报"; owner: Settings; name: "enableReportData" }
        Flag {
            labelName: TS.korTr("HDR")
            visible: panel.camera !== null
            owner: ImageParamZeruzezera
            name: "hdrChecked"
        }
        Flag {
            labelName: TS.korTr("Microphone noise reduction")
            enabled: panel.camera !== null
            owner: panel.camera
            name: "audioDenoise"
        }
        DialogButton {
            text: "启动U盘模式"
            enabled: panel.camera !== null
            onClicked: Develop.enterStorageMode()
        }
        PageSection {
            title: TS.korTr("Firmware Upgrade")

            RowLayout {
                width: parent.width
                spacing: 8

                CustomTextFiled {
                    id: path
                    objectName: "firmwarePath"
                    Layout.fillWidth: true
                    implicitHeight: 36
                    leftPadding: 8
                    backgroundColor: KorUI.block01
                    Accessible.name: TS.korTr("Firmware Upgrade")
                }
                DialogButton {
                    text: TS.korTr("Select")
                    onClicked: chooser.open()
                }
                DialogButton {
                    primary: true
                    enabled: panel.camera !== null
                    text: TS.korTr("Upgrade")
                    onClicked: {
                        Develop.startUpgrade(path.text)
                        upgrade.show()
                    }
                }
            }
        }
    }

    Platform.FileDialog {
        id: chooser
        title: TS.korTr("Please choose a file")
        nameFilters: ["Firmware Bin File (*.bin)"]
        onAccepted: path.text = Develop.localPath(file)
    }
    FileUpgradeWindow { id: upgrade }
}
