#include "tracking/single/distance_head.h"

namespace vot {
namespace {

constexpr float kStride = 16;
const cv::Size kMap(16, 16);

}  // namespace

DistanceHead::DistanceHead(float offset) : window_(CreateHannWindow(kMap)) {
    vexa::mmdet::PointGenerator({kStride}, offset).GridPoints({&kMap, 1}, points_);
}

std::optional<Candidate> DistanceHead::choose(const Outputs& outputs, cv::Size2f pixel, cv::Size2f target,
                                              const Preferences& preferences) const {
    std::vector<CentredBox> boxes(points_.size());
    for (std::size_t i = 0; i < boxes.size(); ++i) {
        const auto distance = [&](std::size_t edge) { return outputs.distances[edge * boxes.size() + i]; };
        const float left = points_[i].x - distance(0);
        const float top = points_[i].y - distance(1);
        const float right = points_[i].x + distance(2);
        const float bottom = points_[i].y + distance(3);
        boxes[i] = {(left + right) / 2 * pixel.width, (top + bottom) / 2 * pixel.height,
                    (right - left) * pixel.width, (bottom - top) * pixel.height};
    }
    return ChooseBox(boxes, outputs.scores, window_, target, preferences);
}

}  // namespace vot
