#pragma once

#include <optional>
#include <string_view>

#include <opencv2/core/matx.hpp>

namespace beauty {

/// A change of colour: it turns (red, green, blue, 1), from 0 to 1, into what is added to the three.
using Tone = cv::Matx34f;

/// What is done to a picture. Strengths run from 0 to 1; with none it stays as it is.
struct Look {
    float smooth = 0;  ///< Evens the skin out.
    float whiten = 0;  ///< Brightens it.
    float sharp = 0;   ///< These two bring out detail everywhere else, the second one more strongly.
    float clear = 0;
    Tone tone;  ///< The skin gets all of it, the rest of the picture a little.
};

/// Of one of the six styles at its full strength; nothing for another name.
[[nodiscard]] std::optional<Tone> toneOfStyle(std::string_view name);

}  // namespace beauty
