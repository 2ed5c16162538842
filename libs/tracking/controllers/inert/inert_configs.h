#pragma once

#include <string>

#include "tracking/controllers/settings/tracker_config.h"

/// The settings of the controllers in `inert_trackers.h`. A constructor never fails: where the table is not
/// that of the platform, it logs so and the models have no names.
namespace vexa {

struct LongTermHorseTrackerConfig : TrackerConfig {
    explicit LongTermHorseTrackerConfig(ConfigPlatform platform = ConfigPlatform::Android,
                                        const ModelInteract& table = *ModelInteract::GetInstance());
    int GetTrackerType() const override { return 24; }

    std::string detector_model;
    EngineType detector_engine = EngineType::MNN;
    std::string roi_reid;
    std::string roi_reid_task_type = "tiny";
    EngineType roi_reid_engine = EngineType::MNN;
    int max_lost_recover_ms = 3000;
    int detect_interval = 2;
};

struct LongTermLightTrackerConfig : TrackerConfig {
    explicit LongTermLightTrackerConfig(ConfigPlatform platform = ConfigPlatform::Android,
                                        const ModelInteract& table = *ModelInteract::GetInstance());
    int GetTrackerType() const override { return 14; }

    std::string template_model;
    std::string search_model;
    std::string head_model;
    EngineType model_engine = EngineType::MNN;
    int max_lost_recover_ms = 3000;
    float low_score_threshold = 6;
    float recover_score_threshold = 7;
};

struct LongTermFearTrackerConfig : TrackerConfig {
    int GetTrackerType() const override { return 23; }

    std::string template_model = "feartrack_template_f2c67e14.FP16.kor";
    std::string track_model = "feartrack_tracker_a0625511.FP16.kor";
    EngineType model_engine = EngineType::MNN;
    int max_lost_recover_ms = 3000;
    float low_score_threshold = 6;
    float recover_score_threshold = 7;
};

struct PersonDetConfig {
    int model_type = 2;
    std::string model;
    std::string version = "5bf8f20a";
    EngineType engine = EngineType::MNN;
    float score_threshold = 0.3f;
};

struct PersonReIDConfig {
    std::string model;
    std::string task_type = "tiny";
    EngineType engine = EngineType::MNN;
};

struct Orq2HeadTrackerConfig : TrackerConfig {
    struct HeadDetConfig {
        std::string model;
        std::string version = "1b33755b";
        EngineType engine = EngineType::MNN;
        float score_threshold = 0.3f;
    };
    enum class LightDetector { Boxes, BodyKeypoints };

    static constexpr int kTrackerType = 27;

    explicit Orq2HeadTrackerConfig(ConfigPlatform wanted = ConfigPlatform::Desktop,
                                   LightDetector kind = LightDetector::BodyKeypoints,
                                   const ModelInteract& table = *ModelInteract::GetInstance());
    int GetTrackerType() const override { return tracker_type; }

    PersonDetConfig person_detector{.version = "bc1f83c5"};
    PersonDetConfig light_person_detector;
    HeadDetConfig head_detector;
    PersonReIDConfig person_reid;
    int frame_step = 3;
    int mode = 1;
    LightDetector light_detector;
    int tracker_type = kTrackerType;
    ConfigPlatform platform;
};

struct PanoPersonDeepDetTrackerConfig : TrackerConfig {
    struct LightTrackerModels {
        std::string template_model;
        std::string search_model;
        std::string head_model;
        std::string model_kind = "mmtracking";
        EngineType engine = EngineType::MNN;
    };

    /// For the desktop it names the plain files of the models, not the enciphered ones.
    explicit PanoPersonDeepDetTrackerConfig(ConfigPlatform platform = ConfigPlatform::Android,
                                            const ModelInteract& table = *ModelInteract::GetInstance());
    int GetTrackerType() const override { return 29; }
    void SetEncrypt(bool on);

    bool encrypt = false;
    PersonDetConfig person_detector;
    PersonDetConfig light_person_detector;
    PersonReIDConfig person_reid;
    LightTrackerModels light_tracker;
    int frame_step = 3;
    bool use_person_mot = true;
    int track_type = 1;
};

}  // namespace vexa
