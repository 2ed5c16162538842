import QtQuick
import QtQuick.Controls.Basic
import KorUI 1.0
import Webcam 1.0 as Webcam

/// A colour that a click gives to the selected text.
AbstractButton {
    id: swatch

    property color color

    readonly property bool current: Qt.colorEqual(color, Webcam.OverlayViewModel.selectedTextColor)

    implicitWidth: 24
    implicitHeight: 24
    focusPolicy: Qt.TabFocus
    text: String(color).toUpperCase()
    onClicked: Webcam.OverlayEditor.applyStyle({ textColor: color })

    background: Rectangle {
        radius: 6
        color: swatch.color
        border { width: 1; color: KorUI.border02 }
    }

    Rectangle {
        anchors { fill: parent; margins: -3 }
        visible: swatch.current || swatch.visualFocus
        radius: 9
        color: "transparent"
        border { width: swatch.current ? 2 : 1; color: KorUI.brandGreen }
    }
}
