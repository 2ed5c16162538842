import QtQuick
import QtQuick.Controls.Basic
import KorIcon 1.0
import KorTS 1.0
import KorUI 1.0
import Webcam 1.0
import "../../custom"

/// The current script: its title and text to edit, the import of a file, and the button that starts the player.
Item {
    id: editor

    readonly property bool hasCurrentScript: TeleprompterViewModel.currentScriptId >= 0
    /// The script that the two fields show.
    property int syncedScriptId: -1
    readonly property bool isContentEmpty: hasCurrentScript && textField.length === 0 && !textField.inputMethodComposing
    /// The import panel takes the place of the text.
    readonly property bool importing: importPanel.isDragOver || importPanel.isImportBusy
    readonly property int sideMargin: 32

    signal openImportErrorPopup(string errorMessage)
    signal startTeleprompter()

    function savePending() {
        titleField.save()
        textField.save()
    }

    /// Unless forced, a field in which the user types is left alone as long as the script is the same.
    function syncFromManager(force) {
        const overwrites = force || syncedScriptId !== TeleprompterViewModel.currentScriptId
        if (overwrites)
            savePending()
        syncedScriptId = TeleprompterViewModel.currentScriptId
        if (overwrites || !titleField.activeFocus)
            titleField.load(TeleprompterViewModel.currentScriptTitle)
        if (overwrites || !textField.activeFocus)
            textField.load(TeleprompterViewModel.currentScriptContent)
    }

    function tellTextLimit(source) {
        const typed = source === TeleprompterViewModel.ContentSourceManualInput
        textLimitToast.tell(typed ? "ach_support_input_chars" : "ach_support_input_chars_with_suffix")
    }

    onSyncedScriptIdChanged: if (syncedScriptId >= 0) textField.forceActiveFocus()
    Component.onCompleted: syncFromManager(true)

    Connections {
        target: TeleprompterViewModel

        function onCurrentScriptChanged() { editor.syncFromManager(false) }
        function onAboutToFlush() { editor.savePending() }
        function onScriptContentLimitReached(source) { editor.tellTextLimit(source) }
        function onImportSucceeded() { importedToast.tell("teleprompter_import_success") }
        function onImportInProgressChanged() {
            if (TeleprompterViewModel.importInProgress)
                return
            editor.syncFromManager(true)
            if (TeleprompterViewModel.currentScriptContent.trim() !== "")
                textField.forceActiveFocus()
        }
    }

    TeleprompterTitleField {
        id: titleField
        objectName: "scriptTitle"
        anchors { left: parent.left; leftMargin: editor.sideMargin - leftPadding; right: start.left; rightMargin: 16 }
        y: 20
        height: 32
        enabled: !importPanel.isImportBusy
        scriptId: editor.syncedScriptId
        onLimitReached: titleLimitToast.tell("ach_max_title_chars")
    }
    Row {
        id: facts
        anchors { left: parent.left; leftMargin: editor.sideMargin; top: titleField.bottom; topMargin: 4 }
        visible: !editor.importing
        spacing: 8

        CustomText {
            id: time
            visible: text !== ""
            text: TeleprompterViewModel.formatTimestamp(TeleprompterViewModel.currentScriptUpdatedAt)
            colorNormal: KorUI.text04
        }
        Rectangle {
            anchors.verticalCenter: parent.verticalCenter
            width: 1
            height: 10
            visible: time.visible
            color: KorUI.border02
        }
        CustomText {
            readonly property int count: TeleprompterViewModel.currentScriptWordCount

            text: TS.korTr("%1words").arg(String(count))
            colorNormal: count === TeleprompterViewModel.maxScriptChars ? KorUI.error : KorUI.text04
        }
        CustomText {
            objectName: "scriptUnsaved"
            visible: TeleprompterViewModel.unsaved
            text: TS.korTr("teleprompter_unsaved")
            colorNormal: KorUI.error
        }
    }
    TeleprompterMainButton {
        id: start
        objectName: "startTeleprompter"
        anchors { right: parent.right; rightMargin: editor.sideMargin }
        y: 24
        visible: !editor.isContentEmpty
        enabled: editor.hasCurrentScript
        glyph: KorIcon.iconPlay
        text: TS.korTr("start_teleprompter")
        onClicked: {
            editor.savePending()
            TeleprompterZeruzezera.startPausedOrActivate(TeleprompterViewModel.currentScriptId)
            editor.startTeleprompter()
        }
    }

    Flickable {
        anchors { left: parent.left; right: parent.right; top: facts.bottom; bottom: parent.bottom }
        anchors { topMargin: 16; bottomMargin: 20; rightMargin: 4 }
        visible: !editor.importing
        boundsBehavior: Flickable.StopAtBounds

        ScrollBar.vertical: ThinScrollBar { minimumSize: 0.08 }

        TextArea.flickable: TeleprompterTextField {
            id: textField
            objectName: "scriptText"
            leftPadding: editor.sideMargin
            rightPadding: editor.sideMargin - 4
            enabled: !importPanel.isImportBusy
            scriptId: editor.syncedScriptId
            onLimitReached: source => editor.tellTextLimit(source)
        }
    }

    // Only an empty script takes a file, whose text replaces what is there.
    DropArea {
        id: dropArea
        anchors.fill: parent
        enabled: editor.isContentEmpty && !importPanel.isImportBusy
        onEntered: drag => drag.accepted = drag.hasUrls
        onDropped: drop => {
            drop.accept(Qt.CopyAction)
            importPanel.importFile(drop.urls[0])
        }
    }
    TeleprompterImportPanel {
        id: importPanel
        anchors { left: parent.left; right: parent.right; bottom: parent.bottom; margins: editor.sideMargin }
        anchors.bottomMargin: editor.importing ? 20 : 77
        height: editor.importing ? 458 : 280
        visible: editor.isContentEmpty || isImportBusy
        isDragOver: dropArea.containsDrag
        onAboutToImport: editor.savePending()
        onFailed: errorMessage => editor.openImportErrorPopup(errorMessage)
    }

    // They cover neither the title that is being typed nor the button.
    Column {
        y: facts.y + facts.height
        width: parent.width

        TeleprompterToast { id: titleLimitToast }
        TeleprompterToast { id: textLimitToast }
        TeleprompterToast {
            id: importedToast
            kind: "success"
        }
    }
}
