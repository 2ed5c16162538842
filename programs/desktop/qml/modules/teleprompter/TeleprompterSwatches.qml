pragma ComponentBehavior: Bound

import QtQuick
import QtQuick.Controls.Basic
import KorIcon 1.0
import KorTS 1.0
import KorUI 1.0
import "../../custom"

/// Colours to choose from, under a label.
Column {
    id: swatches

    property alias text: label.text
    /// Texts such as "#FFFFFF"; "default" stands for the theme's colour.
    property list<string> colors
    /// The one of them that is marked, in either case.
    property string current

    signal chosen(string color)

    bottomPadding: 4

    CustomText {
        id: label
        anchors.left: parent.left
        height: 32
        font.pixelSize: 13
    }
    Grid {
        anchors.left: parent.left
        columns: 7
        spacing: 6

        Repeater {
            model: swatches.colors

            AbstractButton {
                id: swatch

                required property string modelData
                readonly property bool isDefault: modelData === "default"
                readonly property bool selected: modelData.toLowerCase() === swatches.current.toLowerCase()

                width: 28
                height: 28
                hoverEnabled: true
                focusPolicy: Qt.TabFocus
                Accessible.role: Accessible.RadioButton
                Accessible.name: isDefault ? TS.korTr("teleprompter_default_color") : modelData
                Accessible.checked: selected
                onClicked: swatches.chosen(modelData)

                background: Rectangle {
                    radius: width / 2
                    color: "transparent"
                    border.width: swatch.selected || swatch.hovered || swatch.visualFocus ? 2 : 0
                    border.color: swatch.selected ? KorUI.brandGreen : KorUI.border03
                }

                Rectangle {
                    anchors { fill: parent; margins: 4 }
                    radius: width / 2
                    color: swatch.isDefault ? KorUI.block02 : swatch.modelData

                    // A border of its own would leave the colour out, and white on white needs an edge.
                    Rectangle {
                        anchors.fill: parent
                        radius: parent.radius
                        color: "transparent"
                        border { width: 1; color: KorUI.border02 }
                    }
                    KorIconText {
                        anchors.centerIn: parent
                        width: 12
                        height: 12
                        visible: swatch.isDefault
                        text: KorIcon.iconBan
                        colorNormal: KorUI.text03
                    }
                }
            }
        }
    }
}
