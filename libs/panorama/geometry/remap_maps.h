#pragma once

#include <opencv2/core/mat.hpp>

namespace qorm::elasticflow {

/// For each pixel of a picture, where it is read in another one (CV_32FC1 each).
struct RemapMaps {
    [[nodiscard]] bool empty() const { return map_x.empty() || map_y.empty(); }
    /// cv::remap into a new picture. A constant border is 0.
    [[nodiscard]] cv::Mat read(const cv::Mat& source, int interpolation, int borderMode) const;

    cv::Mat map_x;
    cv::Mat map_y;
};

/// The maps that read each pixel at its own place plus its flow (CV_32FC2).
[[nodiscard]] RemapMaps mapsOfFlow(const cv::Mat& flow);

/// The right half of a picture, then its left half: the panorama's two ends meet in the middle.
[[nodiscard]] cv::Mat swapHalves(const cv::Mat& image);

}  // namespace qorm::elasticflow
