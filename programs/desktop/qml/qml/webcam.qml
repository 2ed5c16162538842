import QtQuick
import QtQuick.Window

Window {
    visible: true
    width: 960
    height: 600
}
