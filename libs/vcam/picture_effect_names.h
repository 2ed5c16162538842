#pragma once

#include "vcam/picture_effects.h"
#include "vcam/virtual_camera_message.pb.h"

namespace korva::vcam {

struct PictureEffectNames {
    const char* parameter;  ///< In the parameter file.
    const char* presetGroup;
    const char* preset;  ///< In that group of a preset.
    /// The command that sets it: a text in `param`, and a number or a switch in `reserved`.
    ControlType command;
    ControlParamType commandsParameter = None;  ///< None where every command of this type has the value.
};

/// Calls `each` with the names and the value of each effect. One that is missing here doesn't compile.
template <class Effects, class Each>
void forEachPictureEffect(Effects& effects, Each each) {
    using Names = PictureEffectNames;
    auto& [filter, strength, look, whiten, smooth, clear] = effects;
    each(Names{"beaty_name", "beauty_info", "name", USE_BYTEDANCE_EFFECT}, filter);
    each(Names{"beaty_strength", "beauty_info", "insensity", USE_BYTEDANCE_EFFECT}, strength);
    each(Names{"beaty_template", "beauty_template_info", "name", USE_BYTEDANCE_TEMEPLATE}, look);
    each(Names{"beaty_whiten", "beauty_template_info", "whiten", USE_BYTEDANCE_TEMEPLATE, BEAUTY_WHITENING},
         whiten);
    each(Names{"beaty_smooth", "beauty_template_info", "smooth", USE_BYTEDANCE_TEMEPLATE, BEAUTY_SMOOTH},
         smooth);
    each(Names{"beaty_clear", "beauty_template_info", "clear", USE_BYTEDANCE_TEMEPLATE, BEAUTY_CLEAR}, clear);
}

}  // namespace korva::vcam
