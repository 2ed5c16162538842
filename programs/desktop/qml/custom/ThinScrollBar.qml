import QtQuick
import QtQuick.Controls.Basic
import KorUI 1.0

/// A scroll bar that is only its handle, and is there only while not everything fits.
ScrollBar {
    policy: size < 1 ? ScrollBar.AlwaysOn : ScrollBar.AlwaysOff
    padding: 4
    background: null
    contentItem: Rectangle {
        implicitWidth: 6
        radius: 3
        color: KorUI.border02
    }
}
