import QtQuick
import QtQuick.Controls.Basic
import KorUI 1.0

/// A tooltip above its parent: a title, a shortcut behind it and a description below.
ToolTip {
    id: tip

    readonly property int maxWidth: 330
    readonly property int animatorDuration: 250
    property color backgroundColor: KorUI.bg03
    property color borderColor: KorUI.border02
    property color textColor: KorUI.text01
    property int yOffset: 10
    property string shortcutText: ""
    property string descriptionText: ""
    property bool hasExtraDescription: descriptionText !== ""
    readonly property bool parentInWindow: (parent?.Window.window ?? null) !== null

    x: parent ? (parent.width - implicitWidth) / 2 : 0
    y: -implicitHeight - yOffset
    padding: 6
    contentWidth: Math.min(maxWidth, 8 + Math.ceil(hasExtraDescription
                                                   ? Math.max(title.implicitWidth, description.implicitWidth)
                                                   : title.implicitWidth))
    contentHeight: (hasExtraDescription ? description.y + description.height : title.y + title.height) - 7
    closePolicy: Popup.CloseOnEscape | Popup.CloseOnPressOutsideParent | Popup.CloseOnReleaseOutsideParent
    // The parent may leave its window while the delay runs.
    onParentInWindowChanged: if (!parentInWindow) close()

    enter: Transition {
        NumberAnimation {
            properties: "scale,opacity"
            from: 0
            to: 1
            duration: tip.animatorDuration
            easing.type: Easing.InOutCubic
        }
    }

    contentItem: Item {}
    background: Rectangle {
        color: tip.backgroundColor
        border { width: 1; color: tip.borderColor }
        radius: 6

        Text {
            id: title
            x: 8
            y: 4
            width: parent.width - 16
            text: tip.shortcutText === "" ? tip.text : tip.text + " " + tip.shortcutText
            textFormat: Text.PlainText  // It may be a name that the user gave.
            color: tip.textColor
            font { family: KorUI.fontFamily; pixelSize: 13; weight: Font.Medium }
            wrapMode: Text.Wrap
            horizontalAlignment: tip.hasExtraDescription || lineCount > 1 ? Text.AlignLeft : Text.AlignHCenter
        }
        Text {
            id: description
            x: 8
            y: title.y + title.height + 4
            width: parent.width - 16
            visible: tip.hasExtraDescription
            text: tip.descriptionText
            color: KorUI.text04
            font { family: KorUI.fontFamily; pixelSize: 12 }
            wrapMode: Text.Wrap
        }
    }
}
