#pragma once

#include <array>
#include <optional>

#include <opencv2/core/mat.hpp>

namespace vexa {

/// Tells by its colours whether a target is hidden: the more its pixels look like its surroundings, the less
/// of it is in sight. A call takes as long for a large target as for a small one. Images are BGR in bytes.
class OcclutionDetect {
public:
    /// Learns the colours of a target in full sight. Returns 0, 2 or 3 for an image that isn't usable, or 39
    /// for a box outside it.
    [[nodiscard]] int Init(const cv::Mat& image, const cv::Rect2d& box);
    /// Whether the target is hidden. Nothing where `Init` would refuse, or before it.
    [[nodiscard]] std::optional<bool> Detect(const cv::Mat& image, const cv::Rect2d& box);

private:
    /// The share of each colour.
    using Histogram = std::array<float, 256>;
    struct Colours;

    [[nodiscard]] static Colours coloursOf(const cv::Mat& image, const cv::Rect2d& box);
    /// The higher, the more typical the target's colours are of its surroundings.
    [[nodiscard]] float ComputeScore(const Colours& colours) const;

    Histogram foreground_{};
    float initialScore_ = 0;
    cv::Size lastSize_;
    bool learnsNext_ = false;
};

}  // namespace vexa
