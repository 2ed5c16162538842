#pragma once

#include "tracking/single/kernels/correlation_matcher.h"

namespace vexa {

/// Tells by its shapes whether a box still shows the target that it showed at first. Images are BGR.
class PatchCorr {
public:
    PatchCorr();

    void SetTemplate(const cv::Mat& image, const cv::Rect2d& box) { template_ = sampleOf(image, box); }
    void SetCandidate(const cv::Mat& image, const cv::Rect2d& box) { candidate_ = sampleOf(image, box); }
    /// 1 for the same picture, also when it has moved within its box. 0 if a box lay outside its image or
    /// showed one grey only.
    [[nodiscard]] float GetCorr();

private:
    CorrelationSample sampleOf(const cv::Mat& image, const cv::Rect2d& box);

    CorrelationMatcher matcher_;
    CorrelationSample template_;
    CorrelationSample candidate_;
};

}  // namespace vexa
