pragma ComponentBehavior: Bound

import QtQuick
import QtQuick.Controls.Basic
import QtQuick.Templates as T
import KorTS 1.0
import KorUI 1.0
import Webcam 1.0
import "../../custom"

/// The preferences: a list of pages on the left, and the chosen one on the right.
CustomPopup {
    id: preferences

    /// A function of the chosen page that is called as soon as that page is there.
    property string request
    readonly property alias page: pane.path
    property bool leaving: false

    function openVideoSettings() {
        if (Zeruzezera.camera)
            showPage("VideoSettings.qml", "scrollToTop")
    }

    function openAudioSetting() {
        showPage("AudioSettings.qml", "")
    }

    function openAudioDirectionSetting() {
        showPage("AudioSettings.qml", "scrollToAudioDirection")
    }

    function openAiRecordSettings() {
        showPage("AiRecordSettings.qml", "")
    }

    function showPage(file, call) {
        if (pane.select(file))
            request = call
    }

    anchors.centerIn: T.Overlay.overlay
    width: 820
    height: Math.min(564, T.Overlay.overlay?.height ?? 564)
    modal: true
    focus: true
    closePolicy: Popup.NoAutoClose
    backgroundColor: KorUI.bg02
    shadowEnabled: false  // It couldn't be seen on the dimmed window.
    onAboutToShow: Zeruzezera.updateCameraDeviceInfo()
    onClosed: leaving = true

    SheetTitleBar {
        id: titleBar
        title: TS.korTr("setting")
        onCloseClicked: preferences.close()
    }

    SettingLeftPane {
        id: pane
        anchors { left: parent.left; top: titleBar.bottom; topMargin: 1; bottom: parent.bottom }
        onPathChanged: preferences.request = ""  // A page that the user has left meanwhile had no time to serve it.
    }

    // A page is made when it is first chosen, a little with each frame, and then kept.
    Repeater {
        model: pane.pages

        Loader {
            id: page

            required property var modelData
            readonly property bool chosen: pane.path === modelData.file
            readonly property bool requested: chosen && status === Loader.Ready && preferences.request !== ""

            function serveRequest() {
                if (!requested)
                    return
                const call = preferences.request
                preferences.request = ""
                item[call]()
            }

            anchors { left: pane.right; right: parent.right; top: pane.top; bottom: parent.bottom; bottomMargin: 1 }
            visible: chosen && status === Loader.Ready
            active: chosen
            // Qt's controls crash when they are destroyed half made: such a page stays, or is made whole at the end.
            asynchronous: !preferences.leaving
            source: modelData.file
            onChosenChanged: active = true
            onRequestedChanged: Qt.callLater(serveRequest)  // qmllint disable type
        }
    }
}
