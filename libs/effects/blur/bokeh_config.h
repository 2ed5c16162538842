#pragma once

#include "vision/common/image_format.h"

namespace vexa::bokeh {

/// What the blur returns beside the vision library's other codes.
inline constexpr int kModelNotReady = 106;

/// The radius of the strongest blur, in pixels of the small copy that is blurred.
inline constexpr int kLargestRadius = 12;

enum class Kernel {
    Optimised = 0,  ///< Spreads each pixel over a disc, as a lens does.
    Direct = 1,     ///< Averages along the row. For BGR only: I420 always gets the optimised kernel.
};

enum class Weighting {
    Plain = -1,
    Highlight = 0,  ///< Bright points outweigh dark ones and show as discs.
};

enum class BlurMode {
    PersonSmall = 0,  ///< All but the person is blurred in a small copy, which is laid under the sharp frame.
    PersonLarge = 1,  ///< All but the person is blurred at full size, with a softer edge.
    Depth = 3,        ///< The farther from the person, the more blurred; in a small copy too.
};

struct BokehConfig {
    Kernel kernel = Kernel::Optimised;
    Weighting weighting = Weighting::Plain;
    BlurMode blur_mode = BlurMode::PersonSmall;
    ImageFormat image_format = ImageFormat::I420;
};

}  // namespace vexa::bokeh
