/*
 * Builds the tables that turn each luma, blue and red byte into its graded value. The chosen
 * filter's numbers are added to the look's settings first, so drawing needs just one lookup per
 * byte.
 */
#include "camsim/picture/grading.h"

#include <algorithm>
#include <cmath>

namespace {

/// What a filter adds to the settings.
struct Filter {
    int brightness = 0;
    int contrast = 0;
    int saturation = 0;
    int warmth = 0;
    int magenta = 0;
};

constexpr std::array<Filter, 9> kFilters{{
    {},
    {},
    {},
    {.brightness = 4, .contrast = -6, .saturation = -4, .warmth = 16, .magenta = 10},    // Portrait
    {.brightness = 12, .saturation = 6},                                                 // Bright
    {.brightness = 2, .contrast = -14, .saturation = -20, .warmth = 60},                 // Vintage, warm
    {.contrast = -8, .saturation = -26, .warmth = -12, .magenta = -30},                  // Vintage, faded
    {.brightness = -6, .contrast = 12, .saturation = 30, .warmth = -40, .magenta = 70},  // Neon
    {.brightness = 3, .contrast = 8, .saturation = 4, .warmth = -30},                    // Clear
}};

// Adding 0.5 after the clamp rounds to the nearest, and 255.5 still becomes 255.
std::uint8_t toByte(double value) {
    return static_cast<std::uint8_t>(std::clamp(value, 0.0, 255.0) + 0.5);
}

}  // namespace

Grading::Grading(const Look& look) {
    constexpr double kGamma = 2.2;
    constexpr double kTint = 0.15;
    const Filter& filter =
        kFilters[static_cast<std::size_t>(std::clamp<int>(look.filter, 0, kFilters.size() - 1))];
    // An exposure of 1 multiplies the stored values by about 1.37, the gamma-encoded form of twice
    // the light.
    const double gain = std::exp2(look.exposure / kGamma);
    const int contrast = look.contrast + filter.contrast;
    // Both branches give 1 at 50; contrast 0 gives 0.5 and 100 gives 2.
    const double steep = contrast < 50 ? 0.5 + contrast / 100.0 : contrast / 50.0;
    const double lift = (look.brightness + filter.brightness - 50) * 1.6;
    // Negative sums count as 0, as they would invert the colours. Darkening also fades colour, but
    // brightening doesn't strengthen it.
    const double colourful = std::max(look.saturation + filter.saturation, 0) / 50.0 * std::min(gain, 1.0);
    const int warmth = look.warmth + filter.warmth;
    for (std::size_t i = 0; i < luma.size(); ++i) {
        const auto value = static_cast<double>(i);
        const int toned = look.curve[toByte(value * gain)];
        luma[i] = toByte((toned - 128) * steep + 128 + lift);
        // A warmth of 60 takes 9 from blue and adds 9 to red; magenta raises both.
        blue[i] = toByte((value - 128) * colourful + 128 + kTint * (filter.magenta - warmth));
        red[i] = toByte((value - 128) * colourful + 128 + kTint * (filter.magenta + warmth));
    }
}
