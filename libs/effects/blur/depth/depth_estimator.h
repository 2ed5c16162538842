#pragma once

#include <opencv2/core/mat.hpp>

namespace vexa {

/// Tells how far away the things in a frame are. One call at a time.
class DepthEstimator {
public:
    virtual ~DepthEstimator() = default;

    /// 0 when ready. Otherwise the estimator is of no use, and `Estimate` returns this status.
    [[nodiscard]] virtual int GetStatus() const = 0;
    /// Makes `depth` a new matrix, one channel of floats at the model's size; larger is farther.
    /// Returns 0, 2 for an empty image, or the engine's code; a failure leaves `depth` as it was.
    [[nodiscard]] virtual int Estimate(const cv::Mat& image, cv::Mat& depth) = 0;
};

}  // namespace vexa
