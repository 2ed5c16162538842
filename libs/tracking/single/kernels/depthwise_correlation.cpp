/*
 * Slides each channel's kernel over the same channel of the feature, without padding and without
 * mixing channels, and writes the scores plane by plane.
 */
#include "tracking/single/kernels/depthwise_correlation.h"

#include <algorithm>
#include <array>

namespace vot {
namespace {

using ScoreRow = std::array<float, kScoreCells>;

/// The lengths are known to the compiler, which turns the inner loop into a few vector instructions.
ScoreRow correlateRow(const float* feature, const float* kernel) {
    // A whole row of scores grows together: each weight is applied to all 25 places before the
    // next one is read.
    ScoreRow sums{};
    for (int y = 0; y < kKernelCells; ++y) {
        for (int x = 0; x < kKernelCells; ++x) {
            const float weight = *kernel++;
            // The last place reads column 24 + 4 = 28, the feature's last.
            const float* under = feature + y * kSearchCells + x;
            for (int i = 0; i < kScoreCells; ++i)
                sums[i] += weight * under[i];
        }
    }
    return sums;
}

}  // namespace

// The spans must hold at least 128 planes of 29 x 29, 5 x 5 and 25 x 25 floats.
void DepthwiseCorrelation(std::span<const float> feature, std::span<const float> kernel,
                          std::span<float> result) {
    float* out = result.data();
    for (int channel = 0; channel < kFeatureChannels; ++channel) {
        const float* plane = feature.data() + channel * kSearchCells * kSearchCells;
        const float* weights = kernel.data() + channel * kKernelCells * kKernelCells;
        for (int row = 0; row < kScoreCells; ++row)
            out = std::ranges::copy(correlateRow(plane + row * kSearchCells, weights), out).out;
    }
}

}  // namespace vot
