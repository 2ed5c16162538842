import QtQuick
import QtQuick.Layouts
import KorUI 1.0

/// A short notice with something to do about it.
Rectangle {
    id: toast

    property bool show: false
    /// Its time doesn't run yet.
    property bool lasting: false
    property int timeoutMs: 5000
    property string text
    property string popText
    property int textSize: 14
    property int txtFontWeight: Font.Bold
    property int popTxtFontWeight: Font.Bold
    property color txtColor: KorUI.textExclusion
    property color popTxtColor: KorUI.brandText
    property real textLeftMargin: 12
    property real textRightMargin: 12
    property real textTopMargin: 6
    property real textBottomMargin: 6
    property real textSpacing: 24

    readonly property real textWidth: Math.min(800, parent?.width ?? 0) - textLeftMargin - textRightMargin

    signal clicked()

    width: textLeftMargin + row.width + textRightMargin
    height: textTopMargin + row.height + textBottomMargin
    visible: show
    radius: 6
    color: KorUI.bgExclusion

    Timer {
        interval: toast.timeoutMs
        running: toast.show && !toast.lasting
        onTriggered: toast.show = false
    }
    RowLayout {
        id: row
        x: toast.textLeftMargin
        y: toast.textTopMargin
        spacing: toast.textSpacing

        Text {
            Layout.maximumWidth: toast.textWidth - (action.visible ? toast.textSpacing + action.width : 0)
            text: toast.text
            color: toast.txtColor
            font { family: KorUI.fontFamily; pixelSize: toast.textSize; weight: toast.txtFontWeight }
            textFormat: Text.PlainText
            wrapMode: Text.Wrap  // A long path has no blank to break at.
        }
        Text {
            id: action
            visible: toast.popText !== ""
            text: toast.popText
            color: toast.popTxtColor
            font { family: KorUI.fontFamily; pixelSize: toast.textSize; weight: toast.popTxtFontWeight }

            MouseArea {
                anchors.fill: parent
                cursorShape: Qt.PointingHandCursor
                onClicked: toast.clicked()
            }
        }
    }
}
