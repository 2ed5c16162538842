import QtQuick
import QtQuick.Layouts
import KorUI 1.0

/// The line between two rows of an AboutCard.
Rectangle {
    Layout.fillWidth: true
    implicitHeight: 1
    color: KorUI.border01
}
