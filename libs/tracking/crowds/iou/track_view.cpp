#include "tracking/crowds/iou/track_view.h"

#include <opencv2/imgproc.hpp>

#include "tracking/common/debug_pictures.h"
#include "tracking/engines/pictures.h"
#include "tracking/geometry/boxes.h"
#include "vision/common/constants.h"

namespace vexa {
namespace {

constexpr int kThickness = 2;

const cv::Scalar& colour(std::size_t number) {
    return kPalette[number % kPalette.size()];
}

}  // namespace

void ShowTrackHistories(const cv::Mat& frame, const OverlapTracker::Tracks& tracks) {
    if (util::checkColourImage(frame) != 0) return;
    cv::Mat canvas;
    util::toBgr(frame).convertTo(canvas, -1, 0.5);
    cv::add(canvas, cv::Scalar(30, 0, 0), canvas);
    for (std::size_t i = 0; i < tracks.size(); ++i) {
        const cv::Rect2d* before = nullptr;
        for (const auto& [number, box] : tracks[i]->history) {
            cv::rectangle(canvas, box, colour(2 * i + 4), kThickness);
            if (before) cv::line(canvas, centreOf(*before), centreOf(box), colour(2 * i + 5), kThickness);
            before = &box;
        }
    }
    debug::show("test", canvas);
}

}  // namespace vexa
