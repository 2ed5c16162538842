#pragma once

#include <cstddef>
#include <cstdint>

#include "effects/chroma_key/key_color.h"

namespace qorm::bokeh_blur {

/// The distances from a green key are blurred with a Gaussian of this sigma and side.
inline constexpr float kGaussianSigma = 0.5F;
inline constexpr int kGaussianSize = 5;

/// All that keying one frame needs, on the scale of chroma distances. It is also the block of push constants
/// that gpu/shaders/key_params.glsl declares.
struct KeyParams {
    Chroma key;
    float similarity = 0;  ///< Colours that are nearer to the key are removed.
    float smoothness = 0;  ///< The distance beyond that over which they come back.
    float spill = 0;       ///< The distance over which colours at an edge turn from grey to their own.
    float edgeEnhancement = 0;
    std::array<std::uint32_t, 2> gapBeforeCoefficients{};
    ChromaCoefficients uCoefficients = kUCoefficients;
    ChromaCoefficients vCoefficients = kVCoefficients;
    std::int32_t useInputAlpha = 1;
    std::array<std::uint32_t, 3> gapBeforeIsGreen{};
    std::uint32_t isGreen = 1;
    std::int32_t kernelSize = kGaussianSize;
};
static_assert(offsetof(KeyParams, uCoefficients) == 32 && offsetof(KeyParams, isGreen) == 80 &&
              sizeof(KeyParams) == 88);

}  // namespace qorm::bokeh_blur
