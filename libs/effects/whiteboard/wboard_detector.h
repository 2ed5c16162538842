#pragma once

#include <cstdint>
#include <vector>

#include "effects/whiteboard/tag_detector.h"

namespace vexa {

/// Finds a whiteboard that has a tag in each corner, turned so that its white angle points at that corner.
/// One thread at a time.
class WBoardDetector {
public:
    /// Takes an image of one channel of bytes. `corners` becomes four points, the outer corners of the tags:
    /// top left, bottom left, bottom right, top right. Those that it lacked and that aren't found are
    /// (-1, -1). With all four, `aspectRatio` becomes the board's width over its height.
    /// True when all four were found and line up as the corners of one board.
    [[nodiscard]] bool Detect(const cv::Mat& image, std::vector<cv::Point2f>& corners, float& aspectRatio);

    /// For each valid tag of the last image: how bright its black is, and then its white.
    [[nodiscard]] const std::vector<std::uint8_t>& tag_levels() const { return tagLevels_; }

private:
    void UpdateTagLevels(const cv::Mat& image, const std::vector<TagDetection>& detections);

    TagDetector tagDetector_;
    std::vector<std::uint8_t> tagLevels_;
};

}  // namespace vexa
