/*
 * Follows a pet by detecting it anew in each update. Between intervals `track` takes the find that
 * best overlaps the last box; at an interval, or while `pet_` is not trusted, `identify` compares
 * looks instead. Both get their finds from `detect`, which searches around the box held by `pet_`
 * or in the whole image. `SetParameterFromObject` has to load the engines before `Init`, and
 * `Init` has to start `pet_` before `Update`.
 */
#include "tracking/controllers/pet/orq_pet_tracker.h"

#include <algorithm>
#include <array>
#include <tuple>

#include "tracking/controllers/refusals.h"
#include "tracking/controllers/settings/engine_settings.h"
#include "tracking/detection/detections.h"
#include "tracking/geometry/boxes.h"
#include "tracking/reid/roireid_context.h"
#include "vision/common/constants.h"
#include "vision/common/log.h"
#include "vision/inference/engine_config.h"

namespace vexa {
namespace {

constexpr float kLeastScore = 0.1f;
constexpr double kLeastSide = 5;

/// What decides which engines are needed.
auto modelsOf(const LongTermPetTrackerConfig& config) {
    // The tuple holds references, so it must not outlive `config`. Comparing two of them compares
    // the values.
    return std::tie(config.pet_detector_model, config.pet_detector_engine, config.light_pet_detector_model,
                    config.light_pet_detector_engine, config.roi_reid, config.roi_reid_task_type,
                    config.roi_reid_engine);
}

/// Moves a range of pixels into the image if it reaches out of it at one end.
int movedInside(double first, double last, int pixels) {
    // In 100 pixels, a range from 70 to 110 is 11 beyond the last pixel and starts at 59 instead.
    // One that starts at -5 is moved to 0.
    const int beyond = static_cast<int>(last) - (pixels - 1);
    return std::max(static_cast<int>(first) - std::max(beyond, 0), 0);
}

cv::Rect windowAround(const cv::Rect2d& box, double side, cv::Size image) {
    const cv::Rect2d window = boxAround(centreOf(box), {side, side});
    const cv::Point corner(movedInside(window.x, window.br().x, image.width),
                           movedInside(window.y, window.br().y, image.height));
    // A window larger than the image can't be moved inside, so it starts at 0 and is cut to the
    // image's size.
    return clippedTo(cv::Rect(corner, truncated(window).size()), image);
}

}  // namespace

OrqPetTracker::OrqPetTracker(std::shared_ptr<TrackerAlgorithm> tracker, const EngineFactory& engines)
    : tracker_(std::move(tracker)),
      factory_(engines),
      pet_({.nearIoU = 0.01f, .apartIoU = 0.1f, .crop = {200, 200}}) {}

int OrqPetTracker::SetParameter(const std::string& /*path*/, const std::string& /*modelDirectory*/) {
    VEXA_LOG_W(
        "OrqPetTracker::SetParameter has been deprecated! Please use OrqPetTracker::SetParameterFromObject.");
    return status::kRecordNotSupported;
}

int OrqPetTracker::SetParameterFromObject(const TrackerConfig& config) {
    const auto* own = dynamic_cast<const LongTermPetTrackerConfig*>(&config);
    if (!own) return status::kRecordNotSupported;
    // Comes before `config_` is replaced, so a refused record changes nothing.
    if (const int result = checkReidRecord(own->roi_reid_task_type, own->detect_interval)) return result;
    config_ = *own;
    return loadEngines();
}

int OrqPetTracker::loadEngines() {
    // With the same models the track goes on, and just the limits change. The platform isn't
    // compared, because both detectors are loaded anyway.
    if (engines_ && modelsOf(engines_->madeFrom) == modelsOf(config_)) return status::kOk;
    // The old engines and the track go first. If a new engine fails, there are none, and `Init`
    // and `Update` refuse.
    engines_.reset();
    pet_.Stop();
    auto pets = detectorSettings(mmdet::MMDetectionTask::kPet2Cls, "6069f6b1", 0.1f);
    auto lightPets = detectorSettings(mmdet::MMDetectionTask::kPet2Cls, "08f463f6", 0.05f);
    auto looks = reidSettings(config_.roi_reid_task_type);
    // Works on the settings through pointers, so it has to come before they are passed to the
    // factory.
    util::CreateSharedRuntime(std::array{&pets.mnn_config, &lightPets.mnn_config, &looks.mnn_config});

    const Engines engines{
        .pets = factory_.makeDetector(config_.pet_detector_model, pets, config_.pet_detector_engine),
        .lightPets = factory_.makeDetector(config_.light_pet_detector_model, lightPets,
                                           config_.light_pet_detector_engine),
        .looks = factory_.makeReID(config_.roi_reid, looks, config_.roi_reid_engine),
        .madeFrom = config_};
    const int result =
        checkEngines({{engines.pets->GetStatus(), "OrqPetTracker: Failed to create pet detector."},
                      {engines.lightPets->GetStatus(), "OrqPetTracker: Failed to create light pet detector."},
                      {engines.looks->GetStatus(), "OrqPetTracker Failed to create re-id context."}});
    if (result == status::kOk) engines_ = engines;
    return result;
}

int OrqPetTracker::Init(const cv::Mat& image, std::int64_t frameIndex, const cv::Rect2d& box,
                        const std::string& targetClass) {
    if (!engines_) return refuse("OrqPetTracker: the tracker is not configured.");
    if (targetClass != label::kPet) return status::kRefused;
    // Has to come before `detect`, which reads the box of `pet_`.
    if (const int result = pet_.Start(image, frameIndex, clippedTo(box, image.size()))) return result;
    misses_ = looksAround_ = 0;
    return pet_.LearnFirst(pet_.LineUp(image, detect(image, {}), *engines_->looks));
}

int OrqPetTracker::Update(const cv::Mat& image, std::int64_t frameIndex, const cv::Rect2d& box) {
    if (!engines_ || !pet_.isStarted()) return refuse("OrqPetTracker: the tracker is not initialized.");
    // Counted before the arguments are checked, so an update refused for an empty box or image
    // counts too. The caller's box is not used beyond that check.
    const bool looksAround = pet_.CountUpdate(config_.detect_interval);
    if (box.empty() || image.empty()) return refuse("OrqPetTracker::Update: box inout size invalid.");
    VEXA_LOG_TRACE("Tracking frame %ld.", printedIndex(frameIndex));
    if (looksAround || !pet_.isTrusted())
        identify(image);
    else
        track(image);
    return pet_.ResultAt(frameIndex, config_.max_lost_recover_ms);
}

// A find doesn't clear `misses_`; `Init` and `identify` do. Misses therefore add up between two
// comparisons of looks, and with a limit of 3 the fourth one ends the trust.
void OrqPetTracker::track(const cv::Mat& image) {
    const std::vector<ObjectDetection> pets = detect(image, 2);
    const BestOverlap best = findBestOverlap(pets, pet_.box());
    // Without any overlap the index is not to be used, even if the threshold is 0. The cast
    // matters at the limit: 0.3 as a double is slightly less than 0.3f and would fail.
    if (best.iou > 0 && static_cast<float>(best.iou) >= config_.track_iou_threshold)
        pet_.MoveTo(pets[best.index].box);
    else if (++misses_ > config_.max_track_misses)
        pet_.Distrust();
}

void OrqPetTracker::identify(const cv::Mat& image) {
    // Searches of the whole image and of the surroundings take turns, beginning with the whole
    // image after `Init`. A pet that has moved far can so be found again without a full search
    // each time.
    const bool isWhole = looksAround_++ % 2 == 0;
    const std::vector<ObjectDetection> pets = detect(image, isWhole ? std::nullopt : std::optional(3.));
    const std::vector<ReIDCandidate> candidates = pet_.LineUp(image, pets, *engines_->looks);
    misses_ = 0;
    // The result is an index into `candidates`, not into `pets`.
    if (const auto target = pet_.Identify(candidates))
        pet_.GoOnWith(candidates[*target], candidates, image);
    else
        pet_.Distrust();
}

std::vector<ObjectDetection> OrqPetTracker::detect(const cv::Mat& image, std::optional<double> sides) {
    const cv::Rect2d& box = pet_.box();
    // A box whose shorter side is 5 pixels or less is too small to set a window by, so the whole
    // image is searched.
    const bool isWhole = !sides || std::min(box.width, box.height) <= kLeastSide;
    // The window is a square on the longer side: for a box of 60 x 40 and `sides` of 2 it measures
    // 120 x 120.
    const cv::Rect window = isWhole
                                ? cv::Rect({}, image.size())
                                : windowAround(box, *sides * std::max(box.width, box.height), image.size());
    std::vector<ObjectDetection> pets;
    Detector& detector = config_.platform == ConfigPlatform::Android ? *engines_->lightPets : *engines_->pets;
    // A failed detection counts as no finds, so `track` sees a miss and `identify` has no pets to
    // compare.
    if (detector.Detect(image(window), pets, true) != status::kOk) return {};

    // The detector's boxes start at the window's corner: with a window at (100, 50), a find at
    // (10, 20) is moved to (110, 70).
    for (ObjectDetection& pet : pets)
        pet.box = clippedTo(pet.box + cv::Point2d(window.tl()), image.size());
    // Sides are measured after clipping, so a pet at the edge is judged by its visible part. A
    // side of exactly 5 is enough in a window but not in the whole image.
    std::erase_if(pets, [&](const ObjectDetection& pet) {
        const double side = std::min(pet.box.width, pet.box.height);
        return pet.score < kLeastScore || side < kLeastSide || (isWhole && side == kLeastSide);
    });
    ThinOut(pets, box, config_.max_history);
    return pets;
}

}  // namespace vexa
