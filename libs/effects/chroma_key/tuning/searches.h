#pragma once

#include <functional>
#include <optional>

/// The two searches of a tuning, which know of the picture only how well each trial went.
namespace zurn::bokeh_blur {

/// How well a picture was keyed. Both are shares, and best at 0.
struct KeyQuality {
    float loss = 0;  ///< Of what should have stayed whole.
    float keep = 0;  ///< Of what should have gone.
};

/// Tries one value. Nothing means that it failed, which ends the search with what it has.
using Trial = std::function<std::optional<KeyQuality>(float value)>;

/// What tells the person from the screen.
enum class Guide {
    Mask,
    MaskBeforeGreen,
    Distances,  ///< Without a mask: the colours' distances from the key.
};

/// Bisects for a similarity that removes the screen and spares the person, and keeps a margin below it.
/// A whole number from 1 to 99.
[[nodiscard]] float searchSimilarity(const Trial& trial, Guide guide);
/// Raises the smoothness until the person suffers, and takes the best. A whole number from 0 to 102.
[[nodiscard]] float searchSmoothness(const Trial& trial, Guide guide);

}  // namespace zurn::bokeh_blur
