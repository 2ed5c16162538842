/*
 * Default settings for a group of controllers, one record per controller, with which
 * `InertTracker` is instantiated. What a record offers decides how it can be filled: one derived
 * from `TrackerConfig` can be handed over as an object, one with a `read` can be filled from a
 * settings file, and some offer both. The type number is what a record reports when only its base
 * is known. Each record has to be default constructible, since the controller holds one by value
 * from the start.
 */
#pragma once

#include <string>

#include "tracking/controllers/settings/tracker_config.h"

/// The settings of the controllers in `inert_tracker.h`. `kController` is the controller's name and that of
/// its section in a settings file, which `read` takes. A constructor never fails: where the table is not that
/// of the platform, it logs so and the models have no names.
namespace vexa {

class Settings;

// Declares no `read`: a caller sets the fields in code and hands over the whole record, which
// replaces all stored values at once.
struct LongTermHorseTrackerConfig : TrackerConfig {
    static constexpr const char* kController = "OrqHorseTracker";

    // The default for `table` is evaluated at each call that leaves it out, so `GetInstance` must
    // return a valid pointer by then. Passing another table avoids the shared one.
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
    static constexpr const char* kController = "LongTermLightTracker";

    explicit LongTermLightTrackerConfig(ConfigPlatform platform = ConfigPlatform::Android,
                                        const ModelInteract& table = *ModelInteract::GetInstance());
    int GetTrackerType() const override { return 14; }
    void read(const Settings& file);

    std::string template_model;
    std::string search_model;
    std::string head_model;
    EngineType model_engine = EngineType::MNN;
    int max_lost_recover_ms = 3000;
    float low_score_threshold = 6;
    float recover_score_threshold = 7;
};

// Has no constructor of its own, so its model names are fixed here and depend neither on a
// platform nor on a table.
struct LongTermFearTrackerConfig : TrackerConfig {
    static constexpr const char* kController = "LongTermFEARTracker";

    int GetTrackerType() const override { return 23; }
    void read(const Settings& file);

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

// Defaults to the desktop, whereas the other records with a platform default to Android. Name the
// platform when both kinds have to agree.
struct Orq2HeadTrackerConfig : TrackerConfig {
    struct HeadDetConfig {
        std::string model;
        std::string version = "1b33755b";
        EngineType engine = EngineType::MNN;
        float score_threshold = 0.3f;
    };
    enum class LightDetector { Boxes, BodyKeypoints };

    static constexpr const char* kController = "Orq2HeadTracker";
    static constexpr int kTrackerType = 27;

    explicit Orq2HeadTrackerConfig(ConfigPlatform wanted = ConfigPlatform::Desktop,
                                   LightDetector kind = LightDetector::BodyKeypoints,
                                   const ModelInteract& table = *ModelInteract::GetInstance());
    // Returns the field and not the constant, so a `tracker_type` changed to 8 is reported as 8
    // and makes the controller refuse the record.
    int GetTrackerType() const override { return tracker_type; }

    // Only the version departs from the defaults of `PersonDetConfig`: by these initializers
    // `model_type` stays 2 and the threshold 0.3, while `light_person_detector` begins with
    // version 5bf8f20a.
    PersonDetConfig person_detector{.version = "bc1f83c5"};
    PersonDetConfig light_person_detector;
    HeadDetConfig head_detector;
    PersonReIDConfig person_reid;
    int frame_step = 3;
    int mode = 1;
    // Has no default here, unlike `mode` and `frame_step`, so the constructor must set it;
    // otherwise its value would be indeterminate. The same holds for `platform`.
    LightDetector light_detector;
    int tracker_type = kTrackerType;
    ConfigPlatform platform;
};

struct PanoPersonDeepDetTrackerConfig : TrackerConfig {
    static constexpr const char* kController = "PanoPersonDeepDetTracker";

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
    // A plain assignment to `encrypt` changes the flag alone and leaves the model names as they
    // are.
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

struct ShortTermSiamTrackerConfig : TrackerConfig {
    static constexpr const char* kController = "ShortTermTracker";

    int GetTrackerType() const override { return 6; }

    float valid_conf = 0.85f;
};

// Adds no settings to the base. Its own class still matters, because a record is recognised by its
// dynamic type, so one of another controller isn't taken even if its fields are equal.
struct UavPersonDeepTrackerConfig : TrackerConfig {
    static constexpr const char* kController = "UavPersonDeepTracker";

    int GetTrackerType() const override { return 22; }
};

// Can be filled from a file or from an object. An object replaces every field, including those
// that an earlier file had set.
struct LongTermHeadTrackerConfig : TrackerConfig {
    static constexpr const char* kController = "LongTermHeadTracker";

    int GetTrackerType() const override { return 8; }
    void read(const Settings& file);

    std::string person_detector_model;
    EngineType person_detector_engine = EngineType::MNN;
    int max_unknown_try_num = 10;
    int max_low_conf_try_num = 2;
    float valid_conf = 0.85f;
    float det_score_thr = 0.55f;
};

// These have no record that `SetParameterFromObject` would take.

struct OrqPersonTrackerSettings {
    static constexpr const char* kController = "OrqPersonTracker";

    void read(const Settings& file);

    std::string detector_model;
    EngineType detector_engine = EngineType::MNN;
    std::string roi_reid;
    // Empty until it is set, unlike in the horse record, which starts with "tiny".
    std::string roi_reid_task_type;
    EngineType roi_reid_engine = EngineType::MNN;
    int max_lost_recover_ms = 5000;
    int detect_interval = 5;
};

struct LongTermPetTrackerSettings {
    static constexpr const char* kController = "LongTermPetTracker";

    void read(const Settings& file);

    std::string pet_detector_model;
    EngineType detector_engine = EngineType::MNN;
    int max_lost_recover_ms = 3000;
};

struct LongTermShoulderTrackerSettings {
    static constexpr const char* kController = "LongTermShoulderTracker";

    void read(const Settings& file);

    std::string person_detector_model;
    std::string head_detector_model;
    std::string pose_model;
    EngineType detector_engine = EngineType::MNN;
    int max_lost_recover_ms = 3000;
};

struct LongTermLightMbTrackerSettings {
    static constexpr const char* kController = "LongTermLightMbTracker";

    void read(const Settings& file);

    EngineType model_engine = EngineType::MNN;
    int max_lost_recover_ms = 3000;
};

}  // namespace vexa
