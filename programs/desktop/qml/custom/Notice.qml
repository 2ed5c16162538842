import QtQuick
import KorIcon 1.0
import KorUI 1.0

/// A short notice with the sign of what it brings.
CustomTimeliness {
    /// "warning", "success", "failure" or "hint".
    property string kind: "warning"
    readonly property var sign: ({
        warning: { glyph: KorIcon.iconJingshizhuangtai, color: KorUI.warning },
        success: { glyph: KorIcon.iconChenggongzhuangtai, color: KorUI.success },
        failure: { glyph: KorIcon.iconShibaizhuangtai, color: KorUI.error },
        hint: { glyph: KorIcon.iconInformation, color: KorUI.brandText }
    })[kind]

    pic: sign.glyph
    colorIcon: sign.color
    Accessible.role: Accessible.AlertMessage
    Accessible.name: text
}
