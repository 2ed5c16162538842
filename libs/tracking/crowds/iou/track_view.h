#pragma once

#include <opencv2/core/mat.hpp>

#include "tracking/crowds/iou/overlap_tracker.h"

namespace vexa {

/// Shows the places of each track in a colour of its own, as the debug picture "test".
void ShowTrackHistories(const cv::Mat& frame, const OverlapTracker::Tracks& tracks);

}  // namespace vexa
