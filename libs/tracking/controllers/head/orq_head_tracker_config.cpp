/*
 * Takes model names and engines for finding people and heads from a platform's table; a table that
 * fails the check leaves the fields at their defaults.
 */
#include "tracking/controllers/head/orq_head_tracker_config.h"

namespace vexa {

OrqHeadTrackerConfig::OrqHeadTrackerConfig(ConfigPlatform platform, const ModelInteract& table) {
    constexpr int kPersonDetector = 18;
    const ModelNames names(platform, table);
    if (!names.checkMobileTable()) return;
    detector_model = names.file(kPersonDetector);
    head_detector_model = names.file(model::kHeadDetector);
    detector_engine = head_engine = names.engine();
    roi_reid = names.mnnFile(model::kReID);
}

}  // namespace vexa
