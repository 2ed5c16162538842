#pragma once

#include "tracking/single/siamese_tracker.h"

namespace vot {

struct LightFamily;

/// Follows with the three networks of the LightTrack family. Its confidence is the mean of all raw scores
/// above 0, some 6 or 7 for a target in sight.
class LightTracker final : public SiameseTracker {
public:
    LightTracker() : SiameseTracker("LightTracker") {}
    /// An unknown `train_arch` is logged, and the one before stays.
    int ReadParam(const vexa::TrackerParam& param) override;

private:
    const LightFamily* family_ = nullptr;
};

}  // namespace vot
