import QtQuick
import KorViews 1.0
import Webcam 1.0

/// Stands for a pop-up, or a window, that is made when it is needed and dropped when it is closed:
///
///     LazyPopup {
///         name: "exitprivacyMsg"
///         ExitprivacyPop {}
///     }
///
/// It fills its parent, and is itself the parent of what it makes.
Item {
    id: lazy

    default property Component popup
    /// In place of `popup`: the file of a large one, which the program then reads only after its start.
    property url source
    /// What the pop-up has from the beginning.
    property var properties: ({})
    /// The property of Views under which other files reach this object; none is needed within one file.
    property string name
    /// Whether the pop-up counts for Zeruzezera.hasSecondaryPopup while it shows.
    property bool secondary: true
    /// Whether it stays as it is while it is closed.
    property bool kept: false
    /// Whether the user reads all that it is opened for, one after the other. Otherwise only the last counts.
    property bool oneByOne: false
    /// The properties with which it then opens again.
    property var next: []
    /// The pop-up; null until it is made.
    property var item: null
    /// It shows, or is hidden with all windows for a picture of the screen.
    property bool shown
    /// It shows, or waits until the user has closed the messages before it.
    readonly property bool asked: shown || Views.messages.includes(item)
    readonly property bool covering: secondary && shown
    readonly property bool readsAhead: Views.startIsOver && String(source) !== ""

    /// The pop-up, made now if it isn't there yet.
    function made() {
        if (!popup || popup.status === Component.Loading)
            popup = Qt.createComponent(source)
        // createObject() would hold its working memory, about 100 kB, for as long as the component lives.
        if (!item)
            item = popup.incubateObject(lazy, properties, Qt.Synchronous).object
        return item
    }

    /// Gives the pop-up these properties, as in open({ usageFuc: "track" }), and shows it: one with a `queue`, as all
    /// message boxes, after those that are in it.
    function open(properties) {
        if (oneByOne && asked) {
            const last = next[next.length - 1] ?? item
            if (Object.keys(properties).some(name => last[name] !== properties[name]))
                next.push(properties)
            return
        }
        Object.assign(made(), properties)
        if (item.queue)
            Views.showInTurn(item)
        else
            item.visible = true
    }

    /// The same in front of all windows, since the user may be looking at another one: the toolbar, or a call.
    function openInFront(properties) {
        Zeruzezera.bringMainWindow()
        open(properties)
    }

    function close() {
        next = []
        // A window ignores its `visible` once the window that it belongs to is hidden.
        if (item instanceof Window) {
            item.hide()
            shown = false  // It may be hidden for a picture of the screen, and would come back.
        } else if (item)
            item.visible = false
        Views.endTurn(item)  // It may still have waited for it.
    }

    function setShown(show) {
        show ? open() : close()
    }

    function goOnOrDrop() {
        if (asked || !item)
            return
        if (next.length > 0) {
            open(next.shift())
        } else if (!kept) {
            item.destroy()
            item = null
        }
    }

    anchors.fill: parent
    objectName: name

    Binding on shown {
        when: !Zeruzezera.windowsAside
        value: lazy.item !== null && lazy.item.visible
        restoreMode: Binding.RestoreNone
    }

    onReadsAheadChanged: popup = popup ?? Qt.createComponent(source, Component.Asynchronous)
    // A name is given before any binding runs, so bindings find it in Views from the start.
    onNameChanged: Views[name] = lazy
    onKeptChanged: Qt.callLater(goOnOrDrop)  // qmllint disable type
    onAskedChanged: Qt.callLater(goOnOrDrop)  // qmllint disable type
    onShownChanged: if (!shown) Views.endTurn(item)
    onCoveringChanged: Views.coveringPopups += covering ? 1 : -1
    Component.onDestruction: Views.endTurn(item)
}
