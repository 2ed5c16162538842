/*
 * Follows a person with a single-target tracker and at intervals checks by detection and
 * re-identification that it is still the same one. Parameters must be set first, as they load the
 * engines, and then `Init` starts the person and the history. An update moves and follows the box;
 * when it is time to look around, `identify` picks a candidate by looks, or else by `history_`.
 * `person_` holds the box and the trust in it, and decides the result of each update.
 */
#include "tracking/controllers/uav/uav_person_tracker.h"

#include <tuple>

#include "tracking/controllers/refusals.h"
#include "tracking/controllers/settings/engine_settings.h"
#include "tracking/controllers/settings/settings_file.h"
#include "tracking/crowds/iou/track_view.h"
#include "tracking/geometry/suppression.h"
#include "tracking/reid/roireid_context.h"
#include "vision/common/constants.h"
#include "vision/common/log.h"

namespace vexa {
namespace {

/// A tracked box with a higher score holds the person beyond doubt. Whoever is preferred to it is a new view
/// of them.
constexpr float kSureScore = 3;

/// What decides which engines are needed.
auto modelsOf(const UavPersonTrackerConfig& config) {
    // The tuple holds references, so `config` has to outlive it. The recovery time and the
    // detection interval are left out: they can change without new engines and without stopping
    // the track.
    return std::tie(config.detector_model, config.detector_model_id, config.detector_engine,
                    config.reid_model, config.reid_model_id, config.reid_task_type, config.reid_engine);
}

}  // namespace

UavPersonTracker::UavPersonTracker(std::shared_ptr<TrackerAlgorithm> tracker, const EngineFactory& engines)
    : factory_(engines), person_(ReidentifiedTarget::Rules(), std::move(tracker)) {}

int UavPersonTracker::SetParameter(const std::string& path, const std::string& modelDirectory) {
    const auto read = [](const Settings& file, UavPersonTrackerConfig& config) {
        const Settings models = file["UavPersonTracker"]["model_path"];
        const Settings param = file["UavPersonTracker"]["param"];
        config.detector_model = models.modelFile("detector_model");
        config.detector_engine = models.engine("detector_engine");
        config.reid_model = models.modelFile("roi_reid");
        config.reid_task_type = models.reidTask("roi_reid_task_type");
        config.reid_engine = models.engine("roi_reid_engine");
        config.max_lost_recover_ms = param.integer("max_lost_recover_ms");
        config.detect_interval = param.interval("detect_interval");
        // A settings file names its models by path, so ids left from an earlier record are
        // cleared.
        config.detector_model_id = config.reid_model_id = 0;
    };
    const int result = readSettings(path, modelDirectory, config_, read);
    return result == status::kOk ? loadEngines("Failed to create detector.") : result;
}

int UavPersonTracker::SetParameterFromObject(const TrackerConfig& config) {
    const auto* own = dynamic_cast<const UavPersonTrackerConfig*>(&config);
    if (!own) return status::kRecordNotSupported;
    // Checked before `config_` is overwritten, so a refused record leaves the present settings as
    // they are.
    if (const int result = checkReidRecord(own->reid_task_type, own->detect_interval)) return result;
    config_ = *own;
    return loadEngines("Failed to create detector context.");
}

int UavPersonTracker::loadEngines(const char* detectorFailure) {
    if (engines_ && modelsOf(engines_->madeFrom) == modelsOf(config_)) return status::kOk;
    // The old engines go before the new ones are made, and the person is stopped, since what was
    // learnt with one re-id model can't be compared with the output of another. If loading fails,
    // `engines_` stays empty: `Init` and `Update` refuse, and the same settings given again make
    // another attempt.
    engines_.reset();
    person_.Stop();
    auto people = detectorSettings(mmdet::MMDetectionTask::kPersonCarDog, "", 0.65f);
    people.model_id = config_.detector_model_id;
    auto looks = reidSettings(config_.reid_task_type);
    looks.model_id = config_.reid_model_id;

    const Engines engines{
        .people = factory_.makeDetector(config_.detector_model, people, config_.detector_engine),
        .looks = factory_.makeReID(config_.reid_model, looks, config_.reid_engine),
        .madeFrom = config_};
    const int result = checkEngines({{engines.people->GetStatus(), detectorFailure},
                                     {engines.looks->GetStatus(), "Failed to create re-id context."}});
    if (result == status::kOk) engines_ = engines;
    return result;
}

int UavPersonTracker::Init(const cv::Mat& image, std::int64_t frameIndex, const cv::Rect2d& box,
                           const std::string& targetClass) {
    if (targetClass != label::kPerson) return status::kRefused;
    if (!engines_) return refuse("UavPersonTracker: the tracker is not configured.");
    if (const int result = person_.Start(image, frameIndex, box)) return result;
    // Cleared only after a successful start. `lookAround` then adds the first entry, which
    // `MarkInstructive` needs, as it marks the last one.
    history_.Clear();
    const std::vector<ReIDCandidate> candidates = lookAround(image);
    history_.MarkInstructive();
    return person_.LearnFirst(candidates);
}

int UavPersonTracker::Update(const cv::Mat& image, std::int64_t frameIndex, const cv::Rect2d& box) {
    if (!engines_ || !person_.isStarted()) return refuse("UavPersonTracker: the tracker is not initialized.");
    if (image.empty()) return refuse("UavPersonTracker: the frame is empty.");
    VEXA_LOG_TRACE("Tracking frame %ld.", printedIndex(frameIndex));
    // Comes after the refusals, so refused frames don't count towards the interval.
    const bool looksAround = person_.CountUpdate(config_.detect_interval);
    // An empty box or one that isn't finite is passed over, and the person is followed from where
    // they were.
    if (!box.empty() && mmdet::isFinite(box)) person_.MoveTo(box);
    person_.Follow(image);
    if (looksAround) identify(image);
    return person_.ResultAt(frameIndex, config_.max_lost_recover_ms);
}

std::vector<ReIDCandidate> UavPersonTracker::lookAround(const cv::Mat& image) {
    std::vector<ReIDCandidate> candidates =
        person_.LineUp(image, DetectPeople(*engines_->people, image), *engines_->looks);
    // The entry keeps the order of the candidates. That is why an index from `FindTarget` can be
    // used on the list that is returned here.
    history_.Add(person_.updates(), candidates);
    return candidates;
}

void UavPersonTracker::identify(const cv::Mat& image) {
    const std::vector<ReIDCandidate> candidates = lookAround(image);
    auto found = person_.Identify(candidates);
    if (!found) found = findByHistory(image);
    if (!found) return person_.Distrust();

    const ReIDCandidate& target = candidates[*found];
    // Worked out before `GoOnWith`, which gets the person to go on with. The score is that of the
    // tracked box, not of the target: at 3.2 a detected target is learnt as a new view, at 3 it
    // isn't.
    const bool isNewView =
        person_.isTrusted() && target.isDetected() && candidates.front().score > kSureScore;
    if (isNewView) person_.LearnAlso(target);
    // `GoOnWith` has to stand first. After `isNewView` it would be skipped whenever that is true,
    // and the person wouldn't go on with the target.
    if (person_.GoOnWith(target, candidates, image) || isNewView) history_.MarkInstructive();
}

std::optional<std::size_t> UavPersonTracker::findByHistory(const cv::Mat& image) {
    // Brings the ways up to the entry that `lookAround` has just added; `FindTarget` compares the
    // tracks with that entry.
    const OverlapTracker::Tracks tracks = history_.FollowAll();
    const auto target = history_.FindTarget(tracks);
    if (target && person_.isDumping()) ShowTrackHistories(image, tracks);
    return target;
}

}  // namespace vexa
