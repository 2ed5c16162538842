#pragma once

#include <cstdint>
#include <vector>

#include "vision/common/image_format.h"
#include "vision/matting/segmentor.h"

namespace vexa {

/// A photograph of one person and its matte: PNG files of 256 x 144 pixels.
extern const std::vector<std::uint8_t> kSegValidationImage;
extern const std::vector<std::uint8_t> kSegValidationMask;

/// How well the outline that the segmentor finds in the built-in photograph lies on the known one, from 0 to
/// 1; 0 when it fails. `format` is what the segmentor takes. The photograph counts as one of its frames.
[[nodiscard]] float SegValidation(Segmentor& segmentor, ImageFormat format);

}  // namespace vexa
