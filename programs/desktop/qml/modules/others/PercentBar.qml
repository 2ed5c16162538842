import QtQuick
import QtQuick.Layouts
import KorUI 1.0
import "../../def"

/// A progress bar with its percentage beside it.
RowLayout {
    id: row

    /// From 0 to 1.
    property real value: 0
    /// It can't be told how far it is; the bar only shows that work goes on.
    property alias indeterminate: bar.indeterminate

    spacing: 8
    Accessible.role: Accessible.ProgressBar
    Accessible.name: percentage.text

    DefProgress {
        id: bar
        Layout.fillWidth: true
        implicitHeight: 8
        value: row.value

        Behavior on value { NumberAnimation { duration: KorUI.durationAnimationFast } }
    }
    Text {
        id: percentage
        Layout.preferredWidth: 34
        text: row.indeterminate ? "" : Math.round(row.value * 100) + "%"
        horizontalAlignment: Text.AlignRight
        color: KorUI.text02
        font { family: KorUI.fontFamily; pixelSize: 12 }
    }
}
