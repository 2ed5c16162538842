import QtQuick
import KorUI 1.0

/// The value between two buttons that change it.
ValueField {
    property color defaultColor: KorUI.bg03

    implicitWidth: 40
    implicitHeight: 44
    radius: 4
    color: defaultColor
    confirmsEmpty: true
    textColor: KorUI.text02
    textColorDisable: KorUI.text04

    input.horizontalAlignment: Text.AlignHCenter
    input.width: Math.min(Math.max(24, Math.ceil(input.contentWidth) + 2), 40)
    input.x: (width - input.width - (unit === "" ? 0 : unitItem.width)) / 2
    unitItem.x: input.x + (input.width + input.contentWidth) / 2
}
