import QtQml

/// Gathers what is typed within a moment into one edit, and remembers the script that it was made in.
Timer {
    /// -1 while nothing is held.
    property int scriptId: -1

    /// The field still shows the script with this id, and its text is to be stored now.
    signal due(int scriptId)

    function hold(id) {
        scriptId = id
        start()  // Not anew at each letter, or nothing would be stored until the user pauses.
    }

    function release() {
        const id = scriptId
        scriptId = -1
        stop()
        if (id >= 0)
            due(id)
    }

    onTriggered: release()
}
