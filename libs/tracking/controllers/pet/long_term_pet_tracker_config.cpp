/*
 * Fills in the pet tracker's models and engines from a table of model names, and gives Android
 * three tuning values of its own.
 */
#include "tracking/controllers/pet/long_term_pet_tracker_config.h"

namespace vexa {

LongTermPetTrackerConfig::LongTermPetTrackerConfig(ConfigPlatform wanted, const ModelInteract& table)
    : platform(wanted) {
    constexpr int kPetDetector = 83;
    constexpr int kLightPetDetector = 96;
    const ModelNames names(platform, table);
    // If the check fails, Android's values are skipped too, and the header's defaults stay.
    if (!names.checkMobileTable()) return;
    pet_detector_model = names.file(kPetDetector);
    light_pet_detector_model = names.file(kLightPetDetector);
    pet_detector_engine = light_pet_detector_engine = names.engine();
    roi_reid = names.mnnFile(model::kReID);
    if (platform != ConfigPlatform::Android) return;
    detect_interval = 6;
    max_history = 3;
    track_iou_threshold = 0.2f;
}

}  // namespace vexa
