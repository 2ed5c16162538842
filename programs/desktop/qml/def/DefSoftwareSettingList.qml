import QtQuick
import KorTS 1.0
import KorUI 1.0
import Webcam 1.0
import "../custom"

/// The settings menu of the title bar.
CustomPopup {
    id: menu

    /// A newer version of the program is there.
    property bool updateFound: false

    signal preferClicked()
    signal helpClicked()
    signal developClicked()

    width: 160
    padding: 6
    cusRadius: 8

    component Entry: CustomButton {
        width: parent.width
        height: 32
        textItem.horizontalAlignment: Text.AlignLeft
        textPadding: 6
        font.pixelSize: 13
        bgRadius: 6
        bgColorHover: KorUI.block02
        bgColorPress: KorUI.block01
        txtColor: KorUI.text01
    }

    contentItem: Column {
        Entry {
            text: TS.korTr("set_title")
            onClicked: menu.preferClicked()

            Rectangle {
                anchors { verticalCenter: parent.verticalCenter; right: parent.right; rightMargin: 8 }
                width: 4
                height: 4
                radius: 2
                visible: menu.updateFound || Zeruzezera.showRedDot
                color: KorUI.error
            }
        }
        Entry {
            text: TS.korTr("moreset_about_help")
            onClicked: menu.helpClicked()
        }
        Entry {
            visible: Zeruzezera.enableDev
            text: TS.korTr("Develop")
            onClicked: menu.developClicked()
        }
    }
}
