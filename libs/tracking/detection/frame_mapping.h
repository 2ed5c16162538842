#pragma once

#include <opencv2/core/types.hpp>

namespace vexa::mmdet {

/// Where a frame lies in a model's input, and the way back. Boxes include their last column and row.
struct FrameMapping {
    cv::Point2f scale{1, 1};  ///< Pixels of the input for each of the frame.
    cv::Point2f pad;          ///< Half the border, so it may end in .5.
    float widthRatio = 1;     ///< The one scale of `mapBoxByWidthRatio`.

    /// Cut to the frame, but not at the sides of one that wraps. A box outside it comes out empty.
    [[nodiscard]] cv::Rect2d MapBox(const cv::Rect2d& box, cv::Size frame, bool wraps) const;
    /// The rule of the sports models: the border isn't rounded, and a frame that wraps cuts nothing.
    [[nodiscard]] cv::Rect2d mapBoxByWidthRatio(const cv::Rect2d& box, cv::Size frame, bool wraps) const;
    /// The result may lie outside the frame.
    [[nodiscard]] cv::Point2f mapPoint(cv::Point2f point) const;
};

}  // namespace vexa::mmdet
