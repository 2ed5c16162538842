/*
 * Holds the one specialised way to take a settings record, which checks the type number besides
 * the class before it copies.
 */
#include "tracking/controllers/inert/inert_tracker.h"

#include "vision/common/log.h"

namespace vexa {

template <>
int InertTracker<Orq2HeadTrackerConfig>::SetParameterFromObject(const TrackerConfig& config) {
    constexpr int kOtherController = 295;
    const auto* own = dynamic_cast<const Orq2HeadTrackerConfig*>(&config);
    if (!own) return status::kRecordNotSupported;
    // The cast can't tell this: a record with `tracker_type` 8 is of the right class, yet ends
    // here with 295 and leaves `config_` unchanged.
    if (own->GetTrackerType() != Orq2HeadTrackerConfig::kTrackerType) {
        VEXA_LOG_E("Orq2HeadTracker::Failed to create internel tracker, invalid traker type.");
        return kOtherController;
    }
    config_ = *own;
    return status::kOk;
}

}  // namespace vexa
