#pragma once

#include "vision/common/status.h"

/// What the engines for faces, poses and appearance return beside the codes of the vision library.
namespace vexa::status {

inline constexpr int kUnknownVersion = 9;
inline constexpr int kFeatureLengthMismatch = 16;
inline constexpr int kNothingToAlign = 41;  ///< The image is empty.
inline constexpr int kNoUsableLandmarks = 112;
inline constexpr int kInvalidRoi = 150;      ///< A box is empty or not wholly inside the image.
inline constexpr int kWrongInputSize = 262;  ///< The network's input isn't as large as its description says.

}  // namespace vexa::status
