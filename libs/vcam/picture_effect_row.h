#pragma once

#include "vcam/picture_effects.h"
#include "vcam/virtual_camera_message.pb.h"

namespace korva::vcam {

struct PictureEffectRow {
    enum Kind {
        Switch,    ///< Its effect is off while it is empty or 0. A number says how strong it is, too.
        Strength,  ///< Of the effect whose name goes in the same command.
    };

    Kind kind;
    const char* parameter;  ///< Its name in the parameter file, and as a member of PictureEffects.
    const char* presetGroup;
    const char* preset;   ///< Its name in that group of a preset.
    ControlType command;  ///< It sets a text by its `param`, and a number by its `reserved`.
    ControlParamType commandsParameter = None;  ///< None where every command of this type has the value.
};

/// Calls `each` with the row and the value of each effect.
template <class Effects, class Each>
void forEachPictureEffect(Effects& effects, Each each) {
    using enum PictureEffectRow::Kind;
#define VISIT_EFFECT(type, name, kind, ...) each(PictureEffectRow{kind, #name, __VA_ARGS__}, effects.name);
    PICTURE_EFFECTS(VISIT_EFFECT)
#undef VISIT_EFFECT
}

}  // namespace korva::vcam
