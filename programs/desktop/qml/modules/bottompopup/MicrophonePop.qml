pragma ComponentBehavior: Bound

import QtQuick
import KorTS 1.0
import KorUI 1.0
import KorViews 1.0
import Webcam 1.0
import "../../custom"
import "../../def"
import "../camera"

/// The choice of the microphone for recordings.
BarPopup {
    id: popup

    readonly property bool hasAudioSettings: Zeruzezera.camera?.can(Capability.AudioSettings) ?? false

    x: parent ? KorUI.mirroredX(Math.max((parent.width - width) / 2, -36), width, parent.width) : 0
    width: 240
    onAboutToShow: AudioZeruzezera.detectAudioDevice()

    contentItem: Column {
        Row {
            anchors.left: parent.left
            spacing: 4

            MenuHeading { text: TS.korTr("Microphone") }
            HelpMark {
                anchors.verticalCenter: parent.verticalCenter
                help: TS.korTr("Microphone_only_for_recording")
            }
        }
        Item {
            width: parent.width
            height: inputs.height

            // The disabled entries let a click through to here.
            MouseArea {
                anchors.fill: parent
                onClicked: popup.close()
            }
            ListView {
                id: inputs
                objectName: "microphones"
                width: parent.width
                height: Math.min(count, 8) * 36
                clip: true
                boundsBehavior: Flickable.StopAtBounds
                enabled: Previewer.recorderIdle
                model: AudioZeruzezera.audioDevices

                delegate: DropDownEntry {
                    required property string modelData
                    required property int index

                    width: inputs.width
                    height: 36
                    text: modelData
                    elide: Text.ElideMiddle  // The names of two inputs may differ at their ends only.
                    current: index === AudioZeruzezera.audioDeviceIndex
                    onClicked: {
                        popup.close()
                        AudioZeruzezera.audioDeviceIndex = index
                    }
                }
            }
        }
        DropDownEntry {
            width: parent.width
            height: 36
            visible: inputs.count === 0
            enabled: false
            text: TS.korTr("None")
        }
        MenuDivider { visible: popup.hasAudioSettings }
        DropDownEntry {
            width: parent.width
            height: 36
            visible: popup.hasAudioSettings
            text: TS.korTr("audio_setting")
            onClicked: {
                popup.close()
                Views.softwareSettings.openAudioSetting()
            }
        }
    }
}
