#pragma once

#include <cstdint>
#include <string>

namespace korva::vcam {

/// The effects on the whole picture. The parameter file keeps them for each camera, presets remember them,
/// and the service applies them. How each of these names them stands in picture_effect_names.h.
struct PictureEffects {
    /// Whether one is on. Numbers are only the strengths of others.
    [[nodiscard]] bool any() const;
    [[nodiscard]] bool hasBeauty() const { return !beaty_name.empty() || !beaty_template.empty(); }
    bool operator==(const PictureEffects&) const = default;

    std::string beaty_name;
    std::int32_t beaty_strength = 0;
    std::string beaty_template;
    std::int32_t beaty_whiten = 0;
    std::int32_t beaty_smooth = 0;
    std::int32_t beaty_clear = 0;
};

}  // namespace korva::vcam
