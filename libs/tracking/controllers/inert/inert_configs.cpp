/*
 * Fills the settings records of several trackers in two ways. The constructors take model names
 * from a platform's table by id, and the `read` methods take names, engines and limits from the
 * sections of a settings file. Some constructors return early if the platform or table doesn't
 * suit, and the record then keeps its defaults. A `read` method replaces just the fields it names
 * and leaves the others as the constructor set them.
 */
#include "tracking/controllers/inert/inert_configs.h"

#include <string_view>

#include "tracking/controllers/settings/settings_file.h"
#include "vision/common/log.h"

namespace vexa {
namespace model {
// These ids select entries of the model table through `ModelNames`, so they have to agree with its
// numbering.
constexpr int kHorseDetector = 80;
constexpr int kKeypointPersonDetector = 85;
constexpr int kLightPersonDetector = 86;
constexpr int kPersonDetector = 87;
constexpr int kPersonReID = 90;
constexpr int kPanoReID = 94;
constexpr int kPanoHead = 103;
constexpr int kPanoSearch = 104;
constexpr int kPanoTemplate = 105;
constexpr int kLightTemplate = 112;
constexpr int kLightSearch = 113;
constexpr int kLightHead = 114;
}  // namespace model

namespace {

// Works for any record with a `model` and an `engine`. Other fields, such as a model type set
// beforehand, are kept.
template <class Record>
void nameModel(Record& record, const ModelNames& names, int id) {
    record.model = names.file(id);
    record.engine = names.engine();
}

// Changes only the ending: "head.kor" becomes "head.mnn", while an empty name or "head.kor.bin"
// stays as it is.
void usePlainFile(std::string& name) {
    constexpr std::string_view kEnciphered = ".kor";
    if (name.ends_with(kEnciphered))
        name.replace(name.size() - kEnciphered.size(), kEnciphered.size(), ".mnn");
}

}  // namespace

LongTermHorseTrackerConfig::LongTermHorseTrackerConfig(ConfigPlatform platform, const ModelInteract& table) {
    const ModelNames names(platform, table);
    // The check comes before the first assignment, so the record is either filled from the table
    // or left wholly at its defaults.
    if (!names.checkMobileTable()) return;
    detector_model = names.file(model::kHorseDetector);
    detector_engine = names.engine();
    roi_reid = names.mnnFile(model::kReID);
}

LongTermLightTrackerConfig::LongTermLightTrackerConfig(ConfigPlatform platform, const ModelInteract& table) {
    const ModelNames names(platform, table);
    if (!names.checkMobileTable()) return;
    // All three names come from `mnnFile`, and `model_engine` isn't taken from the table but keeps
    // its default.
    template_model = names.mnnFile(model::kLightTemplate);
    search_model = names.mnnFile(model::kLightSearch);
    head_model = names.mnnFile(model::kLightHead);
}

Orq2HeadTrackerConfig::Orq2HeadTrackerConfig(ConfigPlatform wanted, LightDetector kind,
                                             const ModelInteract& table)
    : light_detector(kind), platform(wanted) {
    // This only logs. The constructor goes on and still asks the table for all names.
    if (table.GetPlatform() == ModelPlatform::Unset)
        VEXA_LOG_E("failed to create tracker config, platform error, current platform: %d",
                   static_cast<int>(table.GetPlatform()));
    // Without a platform, a request for body keypoints has no effect on the model: the ordinary
    // light detector is named, though `light_detector` still holds the requested kind.
    const bool keypoints = platform != ConfigPlatform::None && kind == LightDetector::BodyKeypoints;
    // Replaces the whole record, so it must come before `nameModel`, whose name and engine would
    // otherwise be lost.
    if (keypoints) light_person_detector = {.model_type = 33, .version = "cf5ebe7c"};
    // iOS gets 0 and the other platforms 2. Without a platform, the default stays.
    if (platform != ConfigPlatform::None) mode = platform == ConfigPlatform::IOS ? 0 : 2;

    const ModelNames names(platform, table);
    nameModel(person_detector, names, model::kPersonDetector);
    nameModel(light_person_detector, names,
              keypoints ? model::kKeypointPersonDetector : model::kLightPersonDetector);
    nameModel(head_detector, names, model::kHeadDetector);
    nameModel(person_reid, names, model::kPersonReID);
}

PanoPersonDeepDetTrackerConfig::PanoPersonDeepDetTrackerConfig(ConfigPlatform platform,
                                                               const ModelInteract& table) {
    if (platform == ConfigPlatform::None) return;
    // Has to come before the names are finished, because the flag decides below whether their
    // endings are changed.
    if (platform == ConfigPlatform::Desktop) SetEncrypt(true);
    const ModelNames names(platform, table);
    nameModel(person_detector, names, model::kLightPersonDetector);
    // A copy of the whole record, made after it was named. The two are independent from here on,
    // which is why both appear in the list of names below.
    light_person_detector = person_detector;
    nameModel(person_reid, names, model::kPanoReID);
    light_tracker.head_model = names.file(model::kPanoHead);
    light_tracker.template_model = names.file(model::kPanoTemplate);
    light_tracker.search_model = names.file(model::kPanoSearch);
    light_tracker.engine = names.engine();
    // The flag decides here, not the platform. Without it, the names stay as the table gave them.
    if (!encrypt) return;
    // Pointers let the names be changed in place; a list of strings would hold copies. A model
    // added to this record needs an entry here as well.
    for (std::string* name :
         {&person_detector.model, &light_person_detector.model, &person_reid.model, &light_tracker.head_model,
          &light_tracker.template_model, &light_tracker.search_model})
        usePlainFile(*name);
}

// Sets the flag and no more. The constructor reads it once while choosing the file names, so a
// later call doesn't rename anything. The warning is logged for either value.
void PanoPersonDeepDetTrackerConfig::SetEncrypt(bool on) {
    VEXA_LOG_W("TrackerConfig: SetEncrypt only in debug for mnn");
    encrypt = on;
}

// The three models share one engine. Unlike the constructor, this also sets `model_engine`, so the
// file can choose another one.
void LongTermLightTrackerConfig::read(const Settings& file) {
    const Settings models = file["model_path"];
    template_model = models.modelFile("template_model");
    search_model = models.modelFile("search_model");
    head_model = models.modelFile("head_model");
    model_engine = models.engine("model_engine");
    max_lost_recover_ms = file["param"].integer("max_lost_recover_ms");
}

void LongTermFearTrackerConfig::read(const Settings& file) {
    const Settings models = file["model_path"];
    template_model = models.modelFile("template_model");
    track_model = models.modelFile("track_model");
    model_engine = models.engine("model_engine");
    max_lost_recover_ms = file["param"].integer("max_lost_recover_ms");
}

void LongTermHeadTrackerConfig::read(const Settings& file) {
    const Settings models = file["model_path"];
    const Settings param = file["param"];
    person_detector_model = models.modelFile("person_detector_model");
    person_detector_engine = models.engine("person_detector_engine");
    // The two limits on tries are whole numbers, while the two thresholds below are read as
    // fractions.
    max_unknown_try_num = param.integer("max_unknown_try_num");
    max_low_conf_try_num = param.integer("max_low_conf_try_num");
    valid_conf = param.number("valid_conf");
    det_score_thr = param.number("det_score_thr");
}

void OrqPersonTrackerSettings::read(const Settings& file) {
    const Settings models = file["model_path"];
    const Settings param = file["param"];
    detector_model = models.modelFile("detector_model");
    detector_engine = models.engine("detector_engine");
    roi_reid = models.modelFile("roi_reid");
    roi_reid_task_type = models.reidTask("roi_reid_task_type");
    roi_reid_engine = models.engine("roi_reid_engine");
    max_lost_recover_ms = param.integer("max_lost_recover_ms");
    // Read by `interval` and not by `integer` like the time above, as it is a number of updates
    // between two looks at all people.
    detect_interval = param.interval("detect_interval");
}

void LongTermPetTrackerSettings::read(const Settings& file) {
    const Settings models = file["model_path"];
    pet_detector_model = models.modelFile("pet_detector_model");
    detector_engine = models.engine("detector_engine");
    max_lost_recover_ms = file["param"].integer("max_lost_recover_ms");
}

void LongTermShoulderTrackerSettings::read(const Settings& file) {
    const Settings models = file["model_path"];
    person_detector_model = models.modelFile("person_detector_model");
    head_detector_model = models.modelFile("head_detector_model");
    pose_model = models.modelFile("pose_model");
    // One engine serves the person, head and pose models alike, so their files must all suit it.
    detector_engine = models.engine("detector_engine");
    max_lost_recover_ms = file["param"].integer("max_lost_recover_ms");
}

// Takes no model names from the file, only the engine and the recovery time, so names set before
// remain.
void LongTermLightMbTrackerSettings::read(const Settings& file) {
    model_engine = file["model_path"].engine("model_engine");
    max_lost_recover_ms = file["param"].integer("max_lost_recover_ms");
}

}  // namespace vexa
