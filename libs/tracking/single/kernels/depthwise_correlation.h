#pragma once

#include <span>

namespace vot {

inline constexpr int kFeatureChannels = 128;
inline constexpr int kSearchCells = 29;  ///< Along each side of a search feature.
inline constexpr int kKernelCells = 5;
inline constexpr int kScoreCells = kSearchCells - kKernelCells + 1;

/// For each channel the sums of products of the kernel with what lies under it, at each of its places in the
/// feature. All three hold the planes of their channels, one after another.
void DepthwiseCorrelation(std::span<const float> feature, std::span<const float> kernel,
                          std::span<float> result);

}  // namespace vot
