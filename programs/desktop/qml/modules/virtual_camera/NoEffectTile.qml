import KorIcon 1.0
import KorTS 1.0

/// The tile for the camera's own background.
EffectTile {
    required property EffectChoices choices

    objectName: "noEffectTile"
    text: TS.korTr("no_background_effect")
    hint: text
    glyph: KorIcon.iconBan
    chosen: choices.noneShows
    onClicked: choices.chooseNone()
}
