#pragma once

#include <deque>

#include <opencv2/core/mat.hpp>

namespace vexa {

/// Tells whether a target still has the colours of its first picture. They are 1 if they are the same, and 0
/// or less if they have nothing in common.
class ColourAgreement {
public:
    /// The picture is BGR in bytes.
    void Add(const cv::Mat& picture);

    [[nodiscard]] float Newest() const { return recent_.back(); }
    /// The mean of the last eight.
    [[nodiscard]] float Recent() const;

private:
    cv::Mat hsv_;
    cv::Mat first_;
    std::deque<float> recent_;
};

}  // namespace vexa
