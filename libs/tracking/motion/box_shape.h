#pragma once

#include <cmath>

#include <opencv2/core/matx.hpp>
#include <opencv2/core/types.hpp>

#include "tracking/geometry/boxes.h"

/// A box as its filters see it: the centre's x and y, the area, and the width over the height. A box without
/// a height has the aspect 0.
namespace vexa {

[[nodiscard]] inline cv::Vec4d shapeOf(const cv::Rect2d& box) {
    const cv::Point2d centre = centreOf(box);
    return {centre.x, centre.y, box.area(), box.height > 0 ? box.width / box.height : 0};
}

/// Of no size if area or aspect can't be those of a box.
[[nodiscard]] inline cv::Rect2d boxOf(const cv::Vec4d& shape) {
    const auto [x, y, area, aspect] = shape.val;
    const double height = area > 0 && aspect > 0 ? std::sqrt(area / aspect) : 0;
    return boxAround({x, y}, {height * aspect, height});
}

}  // namespace vexa
