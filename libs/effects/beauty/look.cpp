/*
 * Turns a style's name into a colour matrix by folding the saturation, contrast and gains of a
 * table row into one step.
 */
#include "effects/beauty/look.h"

#include <algorithm>
#include <array>

namespace beauty {
namespace {

struct Style {
    std::string_view name;
    std::array<float, 3> gain;  ///< Of red, green and blue.
    float saturation;
    float contrast;
};

constexpr std::array<Style, 6> kStyles{{
    {"qise", {1.04F, 0.98F, 0.96F}, 1.16F, 1.00F},              // A fresh, healthy colour.
    {"naicha", {1.06F, 1.015F, 0.975F}, 0.82F, 0.91F},          // Soft and beige.
    {"ailingzhuang", {1.06F, 0.99F, 1.06F}, 0.94F, 0.96F},      // Rosy.
    {"touxianggan", {1.01F, 1.01F, 1.02F}, 1.00F, 1.16F},       // Crisp, as under a studio's lamps.
    {"oumei", {0.96F, 0.90F, 0.82F}, 1.06F, 1.08F},             // Bronzed.
    {"zhiyafangzhuang", {1.01F, 1.015F, 1.05F}, 0.95F, 1.04F},  // Cool and clear.
}};

}  // namespace

std::optional<Tone> toneOfStyle(std::string_view name) {
    constexpr std::array kLuma{0.299F, 0.587F, 0.114F};
    constexpr float kMiddleGrey = 0.5F;
    const auto style = std::ranges::find(kStyles, name, &Style::name);
    if (style == kStyles.end()) return std::nullopt;
    Tone toned;
    for (int row = 0; row < 3; ++row) {
        for (int column = 0; column < 3; ++column) {
            const float own = row == column ? style->saturation : 0;
            // The luma weights add up to 1, so for a grey g the saturation cancels out: it becomes
            // gain * contrast * g, plus the offset below.
            toned(row, column) =
                style->gain[row] * (own + (style->contrast - style->saturation) * kLuma[column]);
        }
        // Middle grey thus changes by the gain alone: naicha takes its red from 0.5 to 1.06 *
        // (0.455 + 0.045) = 0.53.
        toned(row, 3) = style->gain[row] * (1 - style->contrast) * kMiddleGrey;
    }
    // A Tone holds only the difference: of that 0.53, 0.03 is left to add.
    return toned - Tone::eye();
}

}  // namespace beauty
