pragma ComponentBehavior: Bound

import QtQuick
import QtQuick.Controls.Basic
import KorIcon 1.0
import KorTS 1.0
import KorUI 1.0
import Webcam 1.0
import "../../custom"
import "../preference"

/// The meetings that were recorded on this PC.
MeetingWindow {
    id: window

    function showAndActivate() {
        if (!visible)
            moveToMiddle()
        AiRecordingViewModel.refreshMeetings()
        showNormal()
        Zeruzezera.bringToFront(window)
    }

    objectName: "meetingListWindow"
    title: TS.korTr("airecording.list")
    flags: Qt.Window | Qt.FramelessWindowHint
    width: 480
    height: 480
    // The user may come back from deleting a folder.
    onActiveChanged: if (active) AiRecordingViewModel.refreshMeetings()

    SheetTitleBar {
        id: titleBar
        title: window.title
        onCloseClicked: window.hide()
    }
    Shortcut {
        sequence: "Escape"
        onActivated: window.hide()
    }
    ListView {
        id: list
        anchors { left: parent.left; right: parent.right; top: titleBar.bottom; bottom: parent.bottom; topMargin: 1 }
        topMargin: 12
        bottomMargin: 12
        leftMargin: 14
        clip: true
        boundsBehavior: Flickable.StopAtBounds
        model: AiRecordingViewModel.meetings

        ScrollBar.vertical: ThinScrollBar {}

        delegate: MeetingRow { width: list.width - 2 * list.leftMargin }
    }
    Column {
        anchors.centerIn: list
        width: list.width - 96
        visible: list.count === 0
        spacing: 8

        KorIconText {
            anchors.horizontalCenter: parent.horizontalCenter
            width: 40
            height: 40
            text: KorIcon.iconMic
            colorNormal: KorUI.text05
        }
        CustomText {
            width: parent.width
            text: TS.korTr("airecording.list_empty")
            font { pixelSize: 14; weight: Font.Medium }
        }
        CustomText {
            width: parent.width
            text: TS.korTr("airecording.list_empty_hint")
            wrapMode: Text.Wrap
            colorNormal: KorUI.text03
        }
    }
}
