import QtQuick
import QtQuick.Controls.Basic

/// A line of a menu or a list, which the keyboard reaches and chooses as well.
ItemDelegate {
    focusPolicy: Qt.TabFocus
}
