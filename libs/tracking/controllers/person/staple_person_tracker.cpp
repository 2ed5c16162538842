/*
 * Follows a person with Staple from frame to frame and has a `DistractorTracker` correct the place
 * at every interval. `Init` chooses the path by class: a person needs Staple and the engines, and
 * another target goes to a `LongTermCFTracker` that is made when first needed. `Update` and
 * `GetTrackedBox` follow that choice through `isPerson_`. Both paths drive the same visual
 * tracker, so one target at a time can be followed.
 */
#include "tracking/controllers/person/staple_person_tracker.h"

#include <tuple>

#include "tracking/controllers/longterm/long_term_cf_tracker.h"
#include "tracking/controllers/refusals.h"
#include "tracking/controllers/settings/settings_file.h"
#include "tracking/geometry/boxes.h"
#include "tracking/single/staple/staple_tracker.h"
#include "vision/common/constants.h"
#include "vision/common/log.h"

namespace vexa {

using State = DistractorTracker::State;

// `staple_` is cast from the member, since the argument has been moved from by then; this relies
// on `tracker_` being declared first. The factory must outlive this object if it is kept as a
// reference.
StaplePersonTracker::StaplePersonTracker(std::shared_ptr<TrackerAlgorithm> tracker,
                                         const EngineFactory& engines)
    : factory_(engines),
      tracker_(std::move(tracker)),
      staple_(std::dynamic_pointer_cast<vot::StapleTrackerv2>(tracker_)),
      engines_(engines) {}

// Defined here because the header just declares `LongTermCFTracker`, and a `unique_ptr` needs the
// complete type to delete it.
StaplePersonTracker::~StaplePersonTracker() = default;

int StaplePersonTracker::SetParameter(const std::string& path, const std::string& modelDirectory) {
    const int failure = readSettings(path, modelDirectory, [&](const Settings& file) {
        const Settings section = file["StaplePersonTracker"];
        const auto detector = SearchEngines::DetectorModel::readFrom(section["model_path"]);
        const auto reid = SearchEngines::ReIDModel::readFrom(section["model_path"]);
        const int lostLimit = section["param"].integer("max_lost_recover_num");
        // The last value to be read; no member changes before it. It must not be zero, as
        // `initPerson` divides by it and `Update` takes a remainder.
        detectInterval_ = section["param"].interval("detect_interval");
        maxLostRecoverNum_ = lostLimit;
        engines_.set(detector);
        engines_.set(reid);
    });
    if (failure != status::kOk) return failure;
    settingsPath_ = path;
    modelDirectory_ = modelDirectory;
    // The next target of another class then loads its tracker from the new settings.
    otherTracker_.reset();
    return status::kOk;
}

int StaplePersonTracker::Init(const cv::Mat& image, std::int64_t frameIndex, const cv::Rect2d& box,
                              const std::string& targetClass) {
    isPerson_ = targetClass == label::kPerson;
    if (isPerson_) return initPerson(image, frameIndex, box);
    if (const int failure = loadOtherTracker()) return failure;
    return otherTracker_->Init(image, frameIndex, box, targetClass);
}

int StaplePersonTracker::loadOtherTracker() {
    if (otherTracker_) return status::kOk;
    auto tracker = std::make_unique<LongTermCFTracker>(tracker_, factory_);
    if (const int failure = tracker->SetParameter(settingsPath_, modelDirectory_)) return failure;
    // Kept only once its settings have been read, so after a failure the next `Init` tries again.
    otherTracker_ = std::move(tracker);
    return status::kOk;
}

int StaplePersonTracker::initPerson(const cv::Mat& image, std::int64_t frameIndex, const cv::Rect2d& box) {
    recovery_.reset();
    if (!staple_) return refuse("LongtermStaple: people are followed with the Staple tracker only.");
    if (const int refusal = checkThinTarget(image, box)) return refusal;
    if (const int failure = engines_.load()) return failure;
    VEXA_LOG_I("LongtermStaple: Initialize LongTermTracker at frame %ld with box [%f, %f] from [%f, %f].",
               printedIndex(frameIndex), box.width, box.height, box.x, box.y);
    if (staple_->Init(image, box) != status::kOk)
        return refuse("LongtermStaple: failed to init tracker algorithm.");

    // The recovery is updated once per interval, so a limit in frames becomes one in checks: 90 /
    // 4 gives 22, and the distractors get 22 / 3 = 7.
    const int lostLimit = maxLostRecoverNum_ / detectInterval_;
    recovery_ = std::make_unique<DistractorTracker>(
        engines_.detector(), engines_.reid(),
        DistractorTracker::LostLimits{.target = lostLimit, .distractors = lostLimit / 3});
    recovery_->Init(image, box);
    state_ = State::Confirmed;
    updates_ = 0;
    return status::kOk;
}

int StaplePersonTracker::Update(const cv::Mat& image, std::int64_t frameIndex, const cv::Rect2d& box) {
    if (!isPerson_ && otherTracker_) return otherTracker_->Update(image, frameIndex, box);
    if (!isPerson_ || !recovery_) return refuse("the tracker is not initialized.");
    VEXA_LOG_TRACE("Tracking frame %ld.", printedIndex(frameIndex));
    cv::Rect2d place;
    float confidence = 0;
    if (staple_->Track(image, box, place, confidence) != status::kOk)
        return refuse("LongtermStaple: failed to track the target.");
    // With an interval of 4, updates 4, 8 and 12 are checked. In between, Staple learns only while
    // the person is confirmed, or its model could take on somebody else's looks.
    if (++updates_ % detectInterval_ == 0)
        correct(image, place);
    else if (state_ == State::Confirmed)
        staple_->UpdateModel(image);
    box_ = place;
    // Between checks `state_` stays as it is, so a loss is reported until a later check finds
    // otherwise.
    return state_ == State::Lost ? status::kTargetLost : status::kOk;
}

void StaplePersonTracker::correct(const cv::Mat& image, cv::Rect2d& box) {
    recovery_->Update(image, box);
    cv::Rect2d place = box;
    state_ = recovery_->GetState(place);
    place = clippedTo(place, image.size());
    if (!isTrackable(image, place)) return;  // Somebody is leaving, and only a sliver is left.
    box = place;
    // Staple starts anew at the corrected place. If that fails, the update still goes on with this
    // box.
    if (state_ == State::Confirmed) std::ignore = staple_->Init(image, box);
}

cv::Rect2d StaplePersonTracker::GetTrackedBox() const {
    return isPerson_ || !otherTracker_ ? box_ : otherTracker_->GetTrackedBox();
}

}  // namespace vexa
