import QtQuick
import QtQuick.Window

Item {
    signal showMainWin()
    signal toolbarScreenChanged(var screen)

    function screenChanged(screen) {}

    visible: false

    Window {
        objectName: "bar"
    }
}
