import QtQuick
import Qt.labs.platform
import KorIcon 1.0
import KorTS 1.0
import KorUI 1.0
import "../custom"

/// The path of a folder; a click lets the user choose another.
Item {
    id: selector

    property string txt
    /// The folder that was chosen last.
    property string customText

    signal selectFodderStr(string folderSource)

    function pathOf(address) {
        const text = decodeURIComponent(address.toString())
        if (/^file:\/\/\/[A-Za-z]:/.test(text)) // a drive
            return text.slice(8)
        return text.startsWith("file:///") ? text.slice(7) : text.replace(/^file:/, "")
    }
    function ask() {
        chooser.open()
        chooser.currentFolder = chooser.folder  // Qt's own dialog would begin in the program's working folder.
    }
    function choose(address) {
        customText = pathOf(address)
        selectFodderStr(customText)
    }

    implicitWidth: Math.min(Math.ceil(path.implicitWidth) + 28, 200) + 32
    implicitHeight: 28
    activeFocusOnTab: true
    Keys.onSpacePressed: ask()

    Rectangle {
        anchors.fill: parent
        radius: KorUI.radiusStandard
        color: pointer.hovered ? KorUI.block01 : "transparent"
        border { width: selector.activeFocus ? 1 : 0; color: KorUI.brandGreen }
    }
    CustomText {
        id: path
        anchors { left: parent.left; leftMargin: 8 }
        width: parent.width - 40
        height: parent.height
        font.pixelSize: 13
        text: selector.txt
        horizontalAlignment: Text.AlignLeft
        colorNormal: KorUI.text02
        colorDisable: KorUI.text04
        truncatedToolTipEnabled: true
    }
    KorIconText {
        anchors { right: parent.right; rightMargin: 8; verticalCenter: parent.verticalCenter }
        width: 16
        height: 16
        text: KorIcon.iconFolder
        colorNormal: KorUI.text02
    }
    HoverHandler {
        id: pointer
        cursorShape: Qt.PointingHandCursor
    }
    TapHandler { onTapped: selector.ask() }
    FolderDialog {
        id: chooser
        title: TS.korTr("Select Save Destination")
        folder: (selector.txt.startsWith("/") ? "file://" : "file:///")
                + selector.txt.replace(/[%#?]/g, encodeURIComponent)
        onAccepted: selector.choose(folder)
    }
}
