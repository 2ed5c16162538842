#pragma once

#include <vector>

#include <opencv2/core/mat.hpp>

namespace vexa {

/// Tells by its colours whether a box still shows the target that it showed at first. Images are BGR.
class HSVCorr {
public:
    void SetTemplate(const cv::Mat& image, const cv::Rect2d& box) { template_ = coloursOf(image, box); }
    void SetCandidate(const cv::Mat& image, const cv::Rect2d& box) { candidate_ = coloursOf(image, box); }
    /// From -1 to 1 for the same colours; 0 with a warning if a box lay outside its image.
    [[nodiscard]] float GetCorr() const;

private:
    static std::vector<float> coloursOf(const cv::Mat& image, const cv::Rect2d& box);

    std::vector<float> template_;
    std::vector<float> candidate_;
};

}  // namespace vexa
