/*
 * Follows a person by a visual tracker and by periodic recognition, and passes the resulting box
 * to the head search. Settings must be loaded before `Init`, and `Init` must succeed before
 * `Update`. Loading other models stops the person, so `Init` is needed again. Within an update,
 * the visual tracker moves the box first, recognition may then correct it, and the head is
 * searched last, from the box of the same frame. Each detection of people also notes whether
 * others are close, which narrows the head searches until the next one.
 */
#include "tracking/controllers/head/orq_head_tracker.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <tuple>

#include "tracking/controllers/refusals.h"
#include "tracking/controllers/settings/engine_settings.h"
#include "tracking/controllers/settings/settings_file.h"
#include "tracking/geometry/boxes.h"
#include "tracking/reid/roireid_context.h"
#include "vision/common/constants.h"
#include "vision/common/log.h"
#include "vision/inference/engine_config.h"

namespace vexa {
namespace {

constexpr int kMostPeople = 5;

/// What decides which engines are needed.
auto modelsOf(const OrqHeadTrackerConfig& config) {
    // These are references, so both configs must outlive the comparison. The interval and the
    // recovery time are left out, and changing only those keeps the engines and the person.
    return std::tie(config.detector_model, config.detector_engine, config.roi_reid, config.roi_reid_task_type,
                    config.roi_reid_engine, config.head_detector_model, config.head_engine);
}

bool hasCompany(const std::vector<ObjectDetection>& people, const cv::Rect2d& person) {
    // The person's own detection normally counts as one, hence more than one is needed. Only the
    // horizontal distance matters: for a person 100 wide centred at x = 300, centres between 100
    // and 500 count.
    return std::ranges::count_if(people, [&](const ObjectDetection& one) {
               return std::abs(centreOf(one.box).x - centreOf(person).x) < 2 * person.width;
           }) > 1;
}

}  // namespace

OrqHeadTracker::OrqHeadTracker(std::shared_ptr<TrackerAlgorithm> tracker, const EngineFactory& engines)
    : factory_(engines), person_(ReidentifiedTarget::Rules(), std::move(tracker)) {}

int OrqHeadTracker::SetParameter(const std::string& path, const std::string& modelDirectory) {
    const auto read = [](const Settings& file, OrqHeadTrackerConfig& config) {
        const Settings models = file["OrqHeadTracker"]["model_path"];
        const Settings param = file["OrqHeadTracker"]["param"];
        config.detector_model = models.modelFile("detector_model");
        config.detector_engine = models.engine("detector_engine");
        config.roi_reid = models.modelFile("roi_reid");
        config.roi_reid_task_type = models.reidTask("roi_reid_task_type");
        config.roi_reid_engine = models.engine("roi_reid_engine");
        config.head_detector_model = models.modelFile("head_detector_model");
        config.head_engine = models.engine("head_engine");
        config.max_lost_recover_ms = param.integer("max_lost_recover_ms");
        config.detect_interval = param.interval("detect_interval");
    };
    const int result = readSettings(path, modelDirectory, config_, read, "OrqHeadTracker: ");
    // The engines are touched only after the file was read successfully.
    return result == status::kOk ? loadEngines() : result;
}

int OrqHeadTracker::SetParameterFromObject(const TrackerConfig& config) {
    const auto* own = dynamic_cast<const OrqHeadTrackerConfig*>(&config);
    if (!own) return status::kRecordNotSupported;
    if (const int result = checkReidRecord(own->roi_reid_task_type, own->detect_interval)) return result;
    // Reached only by a record of the right type that passed the check, so a refused one leaves
    // the config and the running engines as they were.
    config_ = *own;
    return loadEngines();
}

int OrqHeadTracker::loadEngines() {
    if (engines_ && modelsOf(engines_->madeFrom) == modelsOf(config_)) return status::kOk;
    // The old engines go before the new ones are made. If one of those fails, `engines_` stays
    // empty, and `Init` and `Update` refuse until a later load succeeds.
    engines_.reset();
    person_.Stop();
    auto people = detectorSettings(mmdet::MMDetectionTask::kPersonCarDog, "", 0.65f);
    auto heads = detectorSettings(mmdet::MMDetectionTask::kHead, "1b33755b", 0.65f);
    auto looks = reidSettings(config_.roi_reid_task_type);
    // Works on the three settings in place, so it has to run before they are passed to the
    // factory.
    util::CreateSharedRuntime(std::array{&people.mnn_config, &heads.mnn_config, &looks.mnn_config});

    const Engines engines{
        .people = factory_.makeDetector(config_.detector_model, people, config_.detector_engine),
        .looks = factory_.makeReID(config_.roi_reid, looks, config_.roi_reid_engine),
        .heads = factory_.makeDetector(config_.head_detector_model, heads, config_.head_engine),
        .madeFrom = config_};
    const int result =
        checkEngines({{engines.people->GetStatus(), "OrqHeadTracker: Failed to create person detector."},
                      {engines.looks->GetStatus(), "OrqHeadTracker Failed to create re-id context."},
                      {engines.heads->GetStatus(), "OrqHeadTracker::Failed to create head detector."}});
    if (result == status::kOk) engines_ = engines;
    return result;
}

int OrqHeadTracker::Init(const cv::Mat& image, std::int64_t frameIndex, const cv::Rect2d& box,
                         const std::string& targetClass) {
    if (targetClass != label::kPerson) return status::kRefused;
    if (!engines_) return refuse("OrqHeadTracker: the tracker is not configured.");
    if (const int result = person_.Start(image, frameIndex, box)) return result;
    // `Start` comes first because `detectPeople` picks and counts people around the box that it
    // sets.
    const auto candidates = person_.LineUp(image, detectPeople(image), *engines_->looks);
    if (const int result = person_.LearnFirst(candidates)) return result;
    head_.Start(image, *engines_->heads, box);
    // `detectPeople` may have set this above. Clearing it gives the head searches the wide window
    // until an update first looks around.
    isAmongOthers_ = false;
    return status::kOk;
}

int OrqHeadTracker::Update(const cv::Mat& image, std::int64_t frameIndex, const cv::Rect2d& box) {
    if (!engines_ || !person_.isStarted()) return refuse("OrqHeadTracker: the tracker is not initialized.");
    // Counted before the arguments are checked, so a refused call also advances the interval. With
    // an interval of 6, the calls that bring the count to 6, 12 and 18 look around.
    const bool looksAround = person_.CountUpdate(config_.detect_interval);
    if (box.empty() || image.empty()) return refuse("OrqHeadTracker::Update: box inout size invalid.");
    VEXA_LOG_TRACE("Tracking frame %ld.", printedIndex(frameIndex));
    // An untrusted box isn't moved by the visual tracker, which might be following something else.
    // It waits for `identify`.
    if (person_.isTrusted()) person_.Follow(image);
    if (looksAround) identify(image);
    head_.Update(image, *engines_->heads, person_.box(), isAmongOthers_);
    return person_.ResultAt(frameIndex, config_.max_lost_recover_ms);
}

void OrqHeadTracker::identify(const cv::Mat& image) {
    const std::vector<ReIDCandidate> candidates =
        person_.LineUp(image, detectPeople(image), *engines_->looks);
    // The result is an index into `candidates`, so the list must stay unchanged until `GoOnWith`
    // is done.
    if (const auto target = person_.Identify(candidates))
        person_.GoOnWith(candidates[*target], candidates, image);
    else
        person_.Distrust();
}

std::vector<ObjectDetection> OrqHeadTracker::detectPeople(const cv::Mat& image) {
    std::vector<ObjectDetection> people = DetectPeople(*engines_->people, image);
    // Counted over the full list, before `ThinOut` reduces it.
    isAmongOthers_ = hasCompany(people, person_.box());
    ThinOut(people, person_.box(), kMostPeople);
    return people;
}

}  // namespace vexa
