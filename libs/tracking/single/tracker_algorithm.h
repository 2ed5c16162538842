#pragma once

#include <opencv2/core/mat.hpp>

#include "vision/common/status.h"

namespace vexa {

namespace status {
inline constexpr int kRefused = 1;  ///< Of the Staple trackers and the controllers: bad input, or no set-up.
inline constexpr int kInvalidTrack = 34;  ///< Bad input, no `Init` yet, or no usable engine.
inline constexpr int kNoUsableBox = 39;   ///< A box is too small, outside the image, or matches no detection.
}  // namespace status

struct TrackerParam;

/// Follows one thing from image to image by its looks. Images are BGR in bytes; boxes are in their pixels.
/// Every call returns 0 or a code, and none throws. One thread at a time.
class TrackerAlgorithm {
public:
    virtual ~TrackerAlgorithm() = default;

    /// Starts afresh with what the box holds.
    [[nodiscard]] virtual int Init(const cv::Mat& image, const cv::Rect2d& box) = 0;
    /// `box` is where the caller knows the thing to be, as a rule the last result, and may be `result`
    /// itself. Each family has its own scale for `confidence`. Neither output counts unless 0 is returned.
    [[nodiscard]] virtual int Update(const cv::Mat& image, const cv::Rect2d& box, cv::Rect2d& result,
                                     float& confidence) = 0;
    /// Moves the track to the box. The Staple trackers keep what they have learned.
    [[nodiscard]] virtual int ReInit(const cv::Mat& image, const cv::Rect2d& box) = 0;
    /// Takes the family's block of the record and loads its networks. Comes before `Init`.
    [[nodiscard]] virtual int ReadParam(const TrackerParam& param) = 0;
};

/// Whether the box lies wholly in the image and both its sides are above 5 pixels.
[[nodiscard]] inline bool isTrackable(const cv::Mat& image, const cv::Rect2d& box) {
    return box.x >= 0 && box.y >= 0 && box.x + box.width <= image.cols && box.y + box.height <= image.rows &&
           box.width > 5 && box.height > 5;
}

}  // namespace vexa
