.import QtQuick as Quick

// What a key event means for a field whose length is limited.

function isPaste(event) {
    return event.matches(Quick.StandardKey.Paste) || (event.key === Qt.Key_Insert && event.modifiers === Qt.ShiftModifier)
}

function isPrintable(event) {
    return /^[^\x00-\x1f\x7f]/.test(event.text)
}
