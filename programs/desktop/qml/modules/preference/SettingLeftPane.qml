pragma ComponentBehavior: Bound

import QtQuick
import KorIcon 1.0
import KorTS 1.0
import KorUI 1.0
import Webcam 1.0
import "../../custom"

/// The list of the preferences' pages.
Item {
    id: pane

    /// Every page, in the order of the list. A feature adds its own here.
    readonly property var pages: [
        { file: "Convention.qml", title: "set_subtitle_general", glyph: KorIcon.iconSetting },
        { file: "VideoSettings.qml", title: "set_subtitle_video", glyph: KorIcon.iconCamera },
        { file: "GestureSettings.qml", title: "set_subtitle_gesture", glyph: KorIcon.iconHand },
        { file: "AudioSettings.qml", title: "set_subtitle_audio", glyph: KorIcon.iconMic },
        { file: "AiRecordSettings.qml", title: "set_subtitle_ai_record", glyph: KorIcon.iconRecordingai },
        { file: "HotKeySettings.qml", title: "set_subtitle_hotkey", glyph: KorIcon.iconKeyboard },
        { file: "About.qml", title: "set_subtilte_about_us", glyph: KorIcon.iconInformation },
        { file: "GetLog.qml", title: "set_subtitle_get_log", glyph: KorIcon.iconFile }
    ]
    /// The file of the chosen page.
    property string path: "Convention.qml"
    readonly property bool hasAudioPage: Zeruzezera.camera?.can(Capability.AudioSettings) ?? false

    function offers(file) {
        return file !== "AudioSettings.qml" || hasAudioPage
    }

    /// False, and nothing changes, when that page isn't offered now.
    function select(file) {
        if (offers(file))
            path = file
        if (file === "About.qml")
            refreshDeviceInfo()
        return path === file
    }

    /// Several calls in quick succession refresh once.
    function refreshDeviceInfo() {
        refresh.restart()
    }

    width: 216

    onHasAudioPageChanged: {
        if (!offers(path))
            path = pages[0].file
    }

    Timer {
        id: refresh
        interval: 500
        onTriggered: Zeruzezera.updateCameraDeviceInfo()
    }

    Column {
        anchors { fill: parent; topMargin: 16; leftMargin: 18; rightMargin: 18 }
        spacing: 2

        Repeater {
            model: pane.pages

            CustomSettingsButton {
                required property var modelData
                readonly property bool chosen: pane.path === modelData.file

                width: parent.width
                height: 44
                visible: pane.offers(modelData.file)
                text: TS.korTr(modelData.title)
                font { pixelSize: 14; weight: chosen ? Font.Medium : Font.Normal }
                textElideMode: Text.ElideRight
                showInco: true
                pictext: modelData.glyph
                picW: 20
                picH: 20
                leftMargin: 12
                sapcing: 10
                bgRadius: 10
                bgColor: chosen ? KorUI.block02 : "transparent"
                bgColorHover: chosen ? KorUI.block02 : KorUI.block01
                txtColor: chosen ? KorUI.text01 : KorUI.text02
                iconColor: txtColor
                redPoint: modelData.file === "About.qml"
                          && (Zeruzezera.showRedDot || AppUpgradeTask.state === AppUpgradeTask.FoundNew)
                Accessible.role: Accessible.PageTab
                onClicked: pane.select(modelData.file)
            }
        }
    }
    Rectangle {
        anchors.right: parent.right
        width: 1
        height: parent.height - 1
        color: KorUI.border01
    }
}
