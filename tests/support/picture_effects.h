#pragma once

#include <ostream>
#include <string_view>

#include "vcam/picture_effect_row.h"

namespace korva::vcam {

/// All effects on the whole picture, each with a value of its own; or only the one of this name.
inline PictureEffects everyPictureEffect(std::string_view only = {}) {
    PictureEffects every;
    forEachPictureEffect(every, [only, next = 40]<class T>(const PictureEffectRow& row, T& value) mutable {
        if (!only.empty() && only != row.parameter) return;
        if constexpr (std::is_same_v<T, std::string>) {
            value = row.parameter;
        } else {
            value = next += 2;
        }
    });
    return every;
}

/// For the messages of a test, by their names.
inline void PrintTo(const PictureEffects& effects, std::ostream* out) {
    forEachPictureEffect(
        effects, [&](const auto& row, const auto& value) { *out << row.parameter << ": " << value << ", "; });
}

}  // namespace korva::vcam
