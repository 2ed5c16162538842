import QtQuick
import QtQuick.Layouts
import KorIcon 1.0
import KorTS 1.0
import KorUI 1.0
import "../../../custom"
import "../../others"

/// A newer version with its notes, and the button that gets it.
RowLayout {
    id: row

    property alias heading: notes.heading
    /// What is new, one text a line.
    property var lines: []
    /// Of longer notes only the beginning shows, until the user asks for all.
    property bool folds: true

    property bool expanded: false
    readonly property int foldedLines: 2
    readonly property bool isLong: folds && lines.length > foldedLines

    signal updateClicked()

    spacing: 12

    ColumnLayout {
        spacing: 2

        ReleaseNotes {
            id: notes
            lines: row.isLong && !row.expanded ? row.lines.slice(0, row.foldedLines) : row.lines
        }
        AboutLink {
            id: more
            visible: row.isLong
            leftPadding: mirrored ? 14 : 0
            rightPadding: mirrored ? 0 : 14
            text: row.expanded ? TS.korTr("image_collapse") : TS.korTr("image_expand")
            onClicked: row.expanded = !row.expanded

            KorIconText {
                anchors { right: parent.right; verticalCenter: parent.verticalCenter }
                width: 10
                height: 10
                rotation: row.expanded ? 0 : 180
                text: KorIcon.iconAArrowUpLine15
                colorNormal: more.hovered ? KorUI.brandGreen : KorUI.brandText
            }
        }
    }
    DialogButton {
        Layout.alignment: Qt.AlignTop
        primary: true
        text: TS.korTr("set_update_now")
        onClicked: row.updateClicked()
    }
}
