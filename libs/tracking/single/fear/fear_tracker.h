#pragma once

#include "tracking/single/siamese_tracker.h"

namespace vot {

/// Follows with the two networks of the FEAR family. Its confidence is from 0 to 1.
class FearTracker final : public SiameseTracker {
public:
    FearTracker() : SiameseTracker("FearTracker") {}
    int ReadParam(const vexa::TrackerParam& param) override;
};

}  // namespace vot
