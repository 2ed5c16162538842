import QtQuick
import QtQuick.Controls.Basic
import QtQuick.Layouts
import QtQuick.Templates as T
import KorTS 1.0
import KorUI 1.0
import "../../custom"
import "../preference"

/// What both editors lie on: a sheet over the window with a title, a column of content and short notices.
CustomPopup {
    id: sheet

    /// The sheet's heading.
    property alias title: bar.title
    /// What stands under the title, one below the other.
    property alias rows: column.data

    /// The sheet doesn't close by itself.
    signal closeRequested()

    /// Shows the text of a key for a moment, with the value in the place of "%1". `kind` is that of a Notice.
    function notify(key, { kind = "warning", value = "" } = {}) {
        notice.show = false  // Its time begins anew.
        notice.key = key
        notice.value = value
        notice.kind = kind
        notice.show = true
    }

    /// In a lower window the sheet is drawn smaller.
    readonly property real zoom: Math.min(1, (T.Overlay.overlay?.height ?? content.height) / content.height)

    anchors.centerIn: T.Overlay.overlay
    width: content.width * zoom
    height: content.height * zoom
    modal: true
    focus: true
    closePolicy: Popup.NoAutoClose
    backgroundColor: KorUI.bg02
    onAboutToHide: notice.show = false

    contentItem: Item {
        focus: true
        Keys.onEscapePressed: sheet.closeRequested()

        Item {
            id: content
            width: 578
            height: column.y + column.implicitHeight + 24
            scale: sheet.zoom
            transformOrigin: Item.TopLeft

            SheetTitleBar {
                id: bar
                onCloseClicked: sheet.closeRequested()
            }
            ColumnLayout {
                id: column
                x: 24
                y: bar.height + 14
                width: parent.width - 2 * x
                spacing: 10
            }
            Notice {
                id: notice

                property string key
                property string value

                anchors.centerIn: bar
                maxTextWidth: bar.width - 96  // Beside the button that closes the sheet.
                timeoutMs: 3000
                text: TS.korTr(key).replace("%1", () => value)
            }
        }
    }
}
