import QtQuick
import KorTS 1.0
import Webcam 1.0
import "../../custom"
import "typing.js" as Typing

/// The title of a script, which the user can type over.
CustomTextFiled {
    id: field

    /// The script whose title it shows; save() comes before a change.
    property int scriptId: -1
    readonly property int maxTitleChars: 50
    property int lastTitleLength: 0
    property bool titlePasteDetectedByKey: false

    signal limitReached()

    function save() {
        edit.release()
    }

    function load(title) {
        text = title
        cursorPosition = 0  // A long title shows its beginning.
        lastTitleLength = length
        titlePasteDetectedByKey = false
    }

    maximumLength: maxTitleChars
    leftPadding: 8
    font { pixelSize: 16; weight: Font.Medium }
    Accessible.name: TS.korTr("teleprompter_script_title")

    Keys.onPressed: event => {
        titlePasteDetectedByKey = Typing.isPaste(event)
        const isFull = length >= maxTitleChars && selectedText === ""
        event.accepted = isFull && (titlePasteDetectedByKey || Typing.isPrintable(event))
        if (event.accepted)
            limitReached()
    }
    onTextEdited: {
        if (length >= maxTitleChars && (titlePasteDetectedByKey || length > lastTitleLength + 1))
            limitReached()
        lastTitleLength = length
        titlePasteDetectedByKey = false
        edit.hold(scriptId)
    }
    onEditingFinished: {
        save()
        if (text.trim() === "")
            load(TeleprompterViewModel.currentScriptTitle)
    }

    TeleprompterHeldEdit {
        id: edit
        interval: 300
        onDue: scriptId => TeleprompterViewModel.renameScript(scriptId, field.text)
    }
}
