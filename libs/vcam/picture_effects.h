#pragma once

#include <string>
#include <vector>

class CameraControl;

namespace korva::vcam {

/// The effects on the whole picture, each with all that there is to know of it: its type, and the columns of
/// PictureEffectRow. From here on it is stored, sent, reset and brought by presets.
#define PICTURE_EFFECTS(EFFECT)                                                                          \
    EFFECT(std::string, beaty_name, Switch, "beauty_info", "name", USE_BYTEDANCE_EFFECT)                 \
    EFFECT(int, beaty_strength, Strength, "beauty_info", "insensity", USE_BYTEDANCE_EFFECT)              \
    EFFECT(std::string, beaty_template, Switch, "beauty_template_info", "name", USE_BYTEDANCE_TEMEPLATE) \
    EFFECT(int, beaty_whiten, Strength, "beauty_template_info", "whiten", USE_BYTEDANCE_TEMEPLATE,       \
           BEAUTY_WHITENING)                                                                             \
    EFFECT(int, beaty_smooth, Strength, "beauty_template_info", "smooth", USE_BYTEDANCE_TEMEPLATE,       \
           BEAUTY_SMOOTH)                                                                                \
    EFFECT(int, beaty_clear, Strength, "beauty_template_info", "clear", USE_BYTEDANCE_TEMEPLATE, BEAUTY_CLEAR)

/// As the user sets them. The parameter file keeps them for each camera, and presets remember them.
struct PictureEffects {
    /// Whether one is on.
    [[nodiscard]] bool any() const;
    bool operator==(const PictureEffects&) const = default;

#define DECLARE_EFFECT(type, name, ...) type name{};
    PICTURE_EFFECTS(DECLARE_EFFECT)
#undef DECLARE_EFFECT
};

/// What the service applies of them: less of what is too heavy at full strength.
[[nodiscard]] PictureEffects appliedEffects(PictureEffects chosen);

/// Changes the value that a command sets, if it is one of these effects'.
void applyCommand(const CameraControl& command, PictureEffects& applied);
/// The commands that lead a service from the one to the other. The strengths of what is off aren't told.
[[nodiscard]] std::vector<CameraControl> commandsBetween(const PictureEffects& before,
                                                         const PictureEffects& now);

}  // namespace korva::vcam
