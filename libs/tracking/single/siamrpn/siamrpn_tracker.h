#pragma once

#include "tracking/single/siamese_tracker.h"

namespace vot {

/// Follows with the four networks of a SiamRPN model. Its confidence is from 0 to 1.
///
/// It searches around the centre of the box that `Update` gets, at the size that it has measured itself.
/// After an `Init` that failed it goes on with the target before.
class SiamRPNTrackerv2 final : public SiameseTracker {
public:
    SiamRPNTrackerv2() : SiameseTracker("SiamRPN Tracker") {}
    /// Does nothing.
    int ReInit(const cv::Mat&, const cv::Rect2d&) override { return vexa::status::kOk; }
    /// If a file isn't the one that belongs to its id, all stays as it was.
    int ReadParam(const vexa::TrackerParam& param) override;
};

}  // namespace vot
