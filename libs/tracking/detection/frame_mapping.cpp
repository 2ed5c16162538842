#include "tracking/detection/frame_mapping.h"

#include <algorithm>
#include <cmath>

namespace vexa::mmdet {
namespace {

/// The first and the last pixel of a box.
struct Corners {
    cv::Point2f first;
    cv::Point2f last;

    static Corners of(const cv::Rect2f& box) { return {box.tl(), box.br() - cv::Point2f(1, 1)}; }

    void cutColumns(int width) {
        first.x = std::max(first.x, 0.0f);
        last.x = std::min(last.x, static_cast<float>(width - 1));
    }
    void cutRows(int height) {
        first.y = std::max(first.y, 0.0f);
        last.y = std::min(last.y, static_cast<float>(height - 1));
    }
    cv::Rect2d box() const { return {first.x, first.y, last.x - first.x + 1, last.y - first.y + 1}; }
};

}  // namespace

cv::Rect2d FrameMapping::MapBox(const cv::Rect2d& box, cv::Size frame, bool wraps) const {
    const Corners inInput = Corners::of(box);
    Corners corners{mapPoint(inInput.first), mapPoint(inInput.last)};
    if (!wraps) corners.cutColumns(frame.width);
    corners.cutRows(frame.height);
    cv::Rect2d mapped = corners.box();
    mapped.height = std::min(mapped.height, frame.height - mapped.y);  // Rounding may have added a little.
    return mapped;
}

cv::Rect2d FrameMapping::mapBoxByWidthRatio(const cv::Rect2d& box, cv::Size frame, bool wraps) const {
    const Corners inInput = Corners::of(box);
    const float factor = 1 / widthRatio;
    Corners corners{(inInput.first - pad) * factor, (inInput.last - pad) * factor};
    if (!wraps) {
        corners.cutColumns(frame.width);
        corners.cutRows(frame.height);
    }
    return corners.box();
}

cv::Point2f FrameMapping::mapPoint(cv::Point2f point) const {
    return {(point.x - std::floor(pad.x)) / scale.x, (point.y - std::floor(pad.y)) / scale.y};
}

}  // namespace vexa::mmdet
