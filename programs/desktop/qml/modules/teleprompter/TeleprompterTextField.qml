import QtQuick
import QtQuick.Controls.Basic
import KorTS 1.0
import KorUI 1.0
import Webcam 1.0
import "typing.js" as Typing

/// The text of a script, which the user types or pastes.
TextArea {
    id: field

    /// The script whose text it shows; save() comes before a change.
    property int scriptId: -1
    readonly property int maxChars: TeleprompterViewModel.maxScriptChars
    /// The field itself is changing its text, which is no edit.
    property bool contentTextNormalizing: false
    property int lastContentLength: 0
    property bool pasteDetectedByKey: false
    property int pendingContentSource: TeleprompterViewModel.ContentSourceManualInput

    /// The source is one of the view model's.
    signal limitReached(int source)

    function save() {
        edit.release()
    }

    function load(content) {
        contentTextNormalizing = true
        text = content
        contentTextNormalizing = false
        lastContentLength = length
        pasteDetectedByKey = false
    }

    /// What is too much goes from the end of what was just put in.
    function cutOverflow() {
        contentTextNormalizing = true
        remove(Math.max(0, cursorPosition - (length - maxChars)), cursorPosition)
        contentTextNormalizing = false
        limitReached(pendingContentSource)
    }

    // It doesn't read the text, which would copy up to 100,000 characters at each key.
    function noteEdit() {
        const pasted = pasteDetectedByKey || length > lastContentLength + 1
        pendingContentSource = pasted ? TeleprompterViewModel.ContentSourcePaste
                                      : TeleprompterViewModel.ContentSourceManualInput
        if (length > maxChars)
            cutOverflow()
        lastContentLength = length
        pasteDetectedByKey = false
        edit.hold(scriptId)
    }

    textFormat: TextEdit.PlainText
    wrapMode: TextEdit.Wrap
    selectByMouse: true
    color: KorUI.text01
    selectionColor: Qt.alpha(KorUI.brandGreen, 0.3)
    selectedTextColor: KorUI.text01
    placeholderText: TS.korTr("input_content_text")
    placeholderTextColor: KorUI.text04
    font { family: KorUI.fontFamily; pixelSize: 14 }
    Accessible.name: placeholderText

    Keys.onPressed: event => {
        pasteDetectedByKey = Typing.isPaste(event)
        event.accepted = length >= maxChars && selectionStart === selectionEnd && Typing.isPrintable(event)
        if (event.accepted)
            limitReached(TeleprompterViewModel.ContentSourceManualInput)
    }
    onTextChanged: if (activeFocus && !contentTextNormalizing) noteEdit()
    onActiveFocusChanged: if (!activeFocus) save()

    TeleprompterHeldEdit {
        id: edit
        interval: 400
        onDue: scriptId => TeleprompterViewModel.updateScriptContent(scriptId, field.text, field.pendingContentSource)
    }
}
