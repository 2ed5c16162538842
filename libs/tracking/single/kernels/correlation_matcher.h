#pragma once

#include <opencv2/core/mat.hpp>

namespace vexa {

/// One grey picture, in floats with mean 0 and standard deviation 1, and what the matcher makes of it.
struct CorrelationSample {
    cv::Mat grey;
    cv::Mat spectrum;
};

/// Tells how alike two pictures are if one may be shifted by up to half its size.
class CorrelationMatcher {
public:
    /// All pictures have this size.
    explicit CorrelationMatcher(cv::Size size);

    /// Comes before `Score`, and again after each change of the picture.
    void ComputeSpectra(CorrelationSample& sample);
    /// 1 for equal pictures, never below 0.
    [[nodiscard]] float Score(const CorrelationSample& a, const CorrelationSample& b);

private:
    cv::Size size_;
    cv::Mat padded_;  ///< With room for all shifts, so that a picture doesn't meet its own other side.
    cv::Mat correlation_;
};

}  // namespace vexa
