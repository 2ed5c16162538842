#pragma once

#include <optional>

#include <opencv2/core/mat.hpp>

namespace vexa {

/// A division of some things into two groups.
struct SpectralClusters {
    cv::Mat1f places;  ///< Of each thing a row: a point on the unit circle, near those of like things.
    cv::Mat1i groups;  ///< Of each thing 0 or 1.
    double compactness =
        0;  ///< The sum of the squared distances of the points to the middles of their groups.
};

/// `affinities` is symmetric and tells for each two things how alike they are. It holds no negative values.
/// Nothing if some are not finite.
[[nodiscard]] std::optional<SpectralClusters> ClusterSpectrally(const cv::Mat1f& affinities);

}  // namespace vexa
