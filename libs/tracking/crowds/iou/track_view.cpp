/*
 * Draws the boxes of each track's remembered places onto a darkened copy of the frame, with lines
 * between the centres of successive boxes.
 */
#include "tracking/crowds/iou/track_view.h"

#include <opencv2/imgproc.hpp>

#include "tracking/common/debug_pictures.h"
#include "tracking/common/drawing.h"
#include "tracking/engines/pictures.h"
#include "tracking/geometry/boxes.h"

namespace vexa {
namespace {

constexpr int kThickness = 2;

}  // namespace

void ShowTrackHistories(const cv::Mat& frame, const OverlapTracker::Tracks& tracks) {
    if (util::checkColourImage(frame) != 0) return;
    cv::Mat canvas;
    util::toBgr(frame).convertTo(canvas, -1, 0.5);
    cv::add(canvas, cv::Scalar(30, 0, 0), canvas);
    for (int i = 0; i < std::ssize(tracks); ++i) {
        const cv::Rect2d* before = nullptr;
        for (const auto& [number, box] : tracks[i]->history) {
            // Track 0 takes palette entries 4 and 5 for boxes and lines, track 1 takes 6 and 7.
            cv::rectangle(canvas, box, GetPaletteColor(2 * i + 4), kThickness);
            // The first place has no predecessor. The pointer outlives the loop step because `box`
            // refers into the history.
            if (before)
                cv::line(canvas, centreOf(*before), centreOf(box), GetPaletteColor(2 * i + 5), kThickness);
            before = &box;
        }
    }
    debug::show("test", canvas);
}

}  // namespace vexa
