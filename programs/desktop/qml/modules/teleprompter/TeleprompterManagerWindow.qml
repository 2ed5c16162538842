pragma ComponentBehavior: Bound

import QtQuick
import QtQuick.Templates as T
import QtQuick.Window
import FluFrameless 1.0
import KorIcon 1.0
import KorTS 1.0
import KorUI 1.0
import KorViews 1.0
import Webcam 1.0
import "../../custom"
import "../popup"

/// Where the user keeps scripts: their list at the left, the editor of the current one at the right.
Window {
    id: window

    required property Window mainWindow
    required property Item bottomBar
    /// The list is folded away.
    property bool isFolder: false

    function showAndActivate() {
        if (!visible) {
            // A window that belongs to a hidden one can't be seen, and the player may ask for this one then.
            transientParent = Zeruzezera.mainWindowState === Zeruzezera.Shown ? mainWindow : null
            placeOnMainWindow()
        }
        showNormal()
        Zeruzezera.bringToFront(window)
    }

    /// In the middle, but above the buttons that end a recording while one runs.
    function placeOnMainWindow() {
        const free = mainWindow.height - (Previewer.recorderIdle ? 0 : bottomBar.height)
        const y = mainWindow.y + Math.min(0, free - height)
        Views.centre(window, Qt.rect(mainWindow.x, y, mainWindow.width, free))
    }

    /// Its title row stays within reach above the taskbar.
    function moveBy(dx, dy) {
        const room = Zeruzezera.screenAvailableGeometryForWindow(window)
        setGeometry(x + dx, Math.min(y + dy, room.y + room.height - 10), width, height)
    }

    title: TS.korTr("teleprompter")
    flags: Qt.Window | Qt.FramelessWindowHint
    width: 840
    height: 600
    minimumWidth: 840
    minimumHeight: 600
    maximumWidth: 840
    maximumHeight: 600
    color: KorUI.bg02
    LayoutMirroring.enabled: KorUI.rightToLeft
    LayoutMirroring.childrenInherit: true
    onVisibleChanged: if (!visible) TeleprompterViewModel.flush()
    onClosing: close => {
        close.accepted = !TeleprompterViewModel.unsaved
        if (!close.accepted)
            unsavedQuestion.open()
    }

    MouseArea {
        id: titleRow

        property point held

        objectName: "teleprompterTitleRow"
        width: parent.width
        height: 48
        onPressed: mouse => held = Qt.point(mouse.x, mouse.y)
        onPositionChanged: mouse => window.moveBy(mouse.x - held.x, mouse.y - held.y)

        CustomText {
            anchors.centerIn: parent
            text: window.title
            font { pixelSize: 15; weight: Font.Medium }
        }
        IconButton {
            objectName: "closeTeleprompterManager"
            anchors { right: parent.right; rightMargin: 24; verticalCenter: parent.verticalCenter }
            glyph: KorIcon.iconGuanbi
            text: TS.korTr("window_close")
            onClicked: window.close()
        }
    }
    Rectangle {
        id: titleLine
        anchors.top: titleRow.bottom
        width: parent.width
        height: 1
        color: KorUI.border01
    }

    TeleprompterScriptList {
        id: list
        anchors { left: parent.left; top: titleLine.bottom; bottom: parent.bottom }
        width: 240
        visible: !window.isFolder
        onCreateClicked: TeleprompterViewModel.createScript()
        onDeleteClicked: (scriptId, scriptTitle) => deleteQuestion.open({ scriptId, scriptTitle })
        onFolderClicked: window.isFolder = true
    }
    Rectangle {
        id: listLine
        anchors { left: list.right; top: titleLine.bottom; bottom: parent.bottom }
        width: 1
        visible: list.visible
        color: KorUI.border01
    }

    Rectangle {
        anchors { right: parent.right; top: titleLine.bottom; bottom: parent.bottom }
        anchors.left: list.visible ? listLine.right : parent.left
        color: KorUI.bg01

        IconButton {
            anchors { left: parent.left; leftMargin: 18 }
            y: 24
            visible: window.isFolder
            glyph: KorIcon.iconListFolder
            text: TS.korTr("teleprompter_script_list_collapse")
            onClicked: window.isFolder = false
        }
        TeleprompterScriptEditor {
            anchors.centerIn: parent
            width: 600
            height: parent.height
            visible: TeleprompterViewModel.hasScripts
            onOpenImportErrorPopup: errorMessage => importError.open({ errorMessage })
            onStartTeleprompter: window.hide()
        }
        TeleprompterEmptyState {
            anchors.centerIn: parent
            visible: !TeleprompterViewModel.hasScripts
            onCreateClicked: TeleprompterViewModel.createScript()
        }
    }

    LazyPopup {
        id: deleteQuestion
        secondary: false

        QuestionPop {
            property int scriptId: -1
            property string scriptTitle

            objectName: "deleteScriptQuestion"
            width: 400
            closesWithCamera: false
            titleStr: TS.korTr("delete_script").arg(scriptTitle)
            okText: TS.korTr("delete_preset")
            destroys: true
            onConfirmed: TeleprompterViewModel.deleteScript(scriptId)

            T.Overlay.modal: Rectangle { color: KorUI.black30 }
        }
    }
    LazyPopup {
        id: unsavedQuestion
        secondary: false

        QuestionPop {
            objectName: "unsavedScriptsQuestion"
            closesWithCamera: false
            titleStr: TS.korTr("teleprompter_unsaved_title")
            description: TS.korTr("teleprompter_unsaved_content")
            okText: TS.korTr("window_close")
            onConfirmed: window.hide()

            T.Overlay.modal: Rectangle { color: KorUI.black30 }
        }
    }
    LazyPopup {
        id: importError
        secondary: false

        TeleprompterImportErrorPopup {}
    }

    WindowShape {
        id: shape
        anchors.fill: parent
        radius: 12
    }
    // The outline sets the window off from the main window, which has its colours.
    Rectangle {
        anchors.fill: parent
        radius: shape.radius
        color: "transparent"
        border { width: 1; color: KorUI.border03 }
    }
}
