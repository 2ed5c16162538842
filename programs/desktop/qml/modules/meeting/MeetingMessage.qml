import QtQuick
import KorIcon 1.0
import KorTS 1.0
import Webcam 1.0
import "../../custom"
import "../../def"

/// A message box about a meeting, in a window of its own: the user is in a call, not in the main window. Each of its
/// buttons closes it.
MeetingWindow {
    id: message

    property alias titleStr: body.titleStr
    property alias description: body.description
    property alias okText: body.okText
    /// Without a text there is no second button.
    property string cancelText
    /// Without a text there is no check box.
    property alias checkboxStr: body.checkboxStr
    property alias checkboxChecked: body.checkboxChecked
    /// The message lies at the top of the screen, not in its middle.
    property bool atTop: false
    /// In each of the two places, one shows after the other.
    readonly property string queue: atTop ? "top" : "middle"
    property alias destroys: body.destroys

    signal okClicked()
    signal cancelClicked()

    title: Settings.appName()
    width: body.implicitWidth
    height: body.implicitHeight + 28
    onVisibleChanged: {
        if (!visible)
            return
        moveToMiddle()
        if (atTop)
            y = room().y + 24
    }

    MessageBoxBody {
        id: body
        width: message.width
        titleVisible: true
        desciVisible: true
        okText: TS.korTr("Got it")
        cancelText: message.cancelText
        cancelVisible: message.cancelText !== ""
        checkboxVisible: checkboxStr !== ""
        buttonWidth: 170
        tipImgVis: false
        focus: true
        onNameToggle: checkboxChecked = !checkboxChecked
        onOkClicked: {
            message.hide()
            message.okClicked()
        }
        onCancelClicked: {
            message.hide()
            message.cancelClicked()
        }
        Keys.onEscapePressed: message.hide()
    }
    IconButton {
        anchors { right: parent.right; top: parent.top; margins: 6 }
        glyph: KorIcon.iconGuanbi
        text: TS.korTr("window_close")
        hasToolTip: false
        onClicked: message.hide()
    }
}
