#pragma once

#include <string>

#include "tracking/controllers/settings/tracker_config.h"

namespace vexa {

/// The constructor never fails: if the table is of another platform, it logs so and the models have no names.
struct OrqHeadTrackerConfig : TrackerConfig {
    explicit OrqHeadTrackerConfig(ConfigPlatform platform = ConfigPlatform::Android,
                                  const ModelInteract& table = *ModelInteract::GetInstance());
    [[nodiscard]] int GetTrackerType() const override { return 18; }

    std::string detector_model;  ///< Finds people.
    EngineType detector_engine = EngineType::MNN;
    std::string roi_reid;
    std::string roi_reid_task_type = "tiny";  ///< A key of `kModelSizes`.
    EngineType roi_reid_engine = EngineType::MNN;
    std::string head_detector_model;
    EngineType head_engine = EngineType::MNN;
    int max_lost_recover_ms = 3000;
    int detect_interval = 6;  ///< Every so many updates the tracker looks at all people.
};

}  // namespace vexa
