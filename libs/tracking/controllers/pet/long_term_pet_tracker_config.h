#pragma once

#include <string>

#include "tracking/controllers/settings/tracker_config.h"

namespace vexa {

/// The constructor never fails: if the table is of another platform, it logs so and the models have no names.
struct LongTermPetTrackerConfig : TrackerConfig {
    explicit LongTermPetTrackerConfig(ConfigPlatform platform = ConfigPlatform::Android,
                                      const ModelInteract& table = *ModelInteract::GetInstance());
    [[nodiscard]] int GetTrackerType() const override { return 28; }

    std::string pet_detector_model;
    EngineType pet_detector_engine = EngineType::MNN;
    std::string light_pet_detector_model;  ///< The one that is used on Android.
    EngineType light_pet_detector_engine = EngineType::MNN;
    std::string roi_reid;
    std::string roi_reid_task_type = "tiny";  ///< A key of `kModelSizes`.
    EngineType roi_reid_engine = EngineType::MNN;
    int max_lost_recover_ms = 5000;
    int max_track_misses = 3;          ///< The pet is lost when it is missed in more updates.
    int detect_interval = 5;           ///< Every so many updates the tracker compares looks.
    int max_history = 5;               ///< Of more finds in an image, only the likeliest count.
    float track_iou_threshold = 0.3f;  ///< The pet's next place overlaps its last one at least so much.
    ConfigPlatform platform;
};

}  // namespace vexa
