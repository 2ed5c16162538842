#pragma once

#include <opencv2/core/types.hpp>

/// Small things done with one box. `cv::Rect(box)` rounds halves to even.
namespace vexa {

[[nodiscard]] inline cv::Point2d centreOf(const cv::Rect2d& box) {
    return {box.x + box.width / 2, box.y + box.height / 2};
}

[[nodiscard]] inline cv::Rect2d boxAround(cv::Point2d centre, cv::Size2d size) {
    return {centre.x - size.width / 2, centre.y - size.height / 2, size.width, size.height};
}

/// The part inside the image; all zero if there is none.
template <class Number>
[[nodiscard]] cv::Rect_<Number> clippedTo(const cv::Rect_<Number>& box, cv::Size image) {
    return box & cv::Rect_<Number>(0, 0, image.width, image.height);
}

/// The pixels under the box, which may reach anywhere; all zero if none of them is in the image.
[[nodiscard]] inline cv::Rect pixelsOf(const cv::Rect2d& box, cv::Size image) {
    return clippedTo(cv::Rect(clippedTo(box, image)), image);
}

/// Each of the four values cut toward zero.
[[nodiscard]] inline cv::Rect truncated(const cv::Rect2d& box) {
    return {static_cast<int>(box.x), static_cast<int>(box.y), static_cast<int>(box.width),
            static_cast<int>(box.height)};
}

}  // namespace vexa
