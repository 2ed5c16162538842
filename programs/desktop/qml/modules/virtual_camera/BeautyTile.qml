import KorIcon 1.0
import KorTS 1.0

/// A beauty filter or template. Without a row of its list it is the tile for none.
EffectTile {
    /// BeautyInfo or BeautyTemplateInfo.
    required property var list
    /// The translation key of why it can't be chosen.
    required property string unavailableHint
    property int rowId: -1

    text: TS.korTr("no_beauty")
    glyph: rowId < 0 ? KorIcon.iconBan : ""
    captioned: true
    chosen: list.selectId === rowId
    available: list.enable
    hint: available ? "" : TS.korTr(unavailableHint)
    onClicked: {
        if (!available || choices.showVirtualCameraMessageBox())
            return
        if (rowId >= 0)
            choices.showVirtualCamera()
        list.selectId = rowId
    }

    EffectChoices { id: choices }
}
