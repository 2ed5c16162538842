/*
 * Puts two ways of framing people behind one tracker: one follows a lead, the other takes
 * everybody. SetParameterFromObject loads four networks and builds both around one shared
 * `PeopleInView`; until it has succeeded, Init and Update refuse to work. Init starts the mode
 * that is chosen at that moment. Each Update lets the active mode follow the image, smooths its
 * framing box and turns what is seen into a status.
 */
#include "tracking/crowds/framing/orq_multi_person_tracker.h"

#include <algorithm>
#include <array>
#include <utility>

#include "tracking/controllers/refusals.h"
#include "tracking/controllers/settings/engine_settings.h"
#include "tracking/crowds/framing/orq_lead_multi_person_tracker.h"
#include "tracking/crowds/framing/orq_no_lead_multi_person_tracker.h"
#include "tracking/crowds/framing/regions.h"
#include "tracking/reid/roireid_context.h"
#include "vision/common/log.h"
#include "vision/inference/engine_config.h"

namespace vexa {
namespace {

using mmdet::MMDetectionConfig;
using mmdet::MMDetectionTask;

constexpr float kSmootherNoise = 10;
constexpr float kMinPersonScore = 0.3f;
constexpr float kMinHeadScore = 0.1f;
constexpr float kHeadOverlap = 0.3f;

struct Networks {
    std::shared_ptr<Detector> head;
    std::shared_ptr<Detector> person;
    std::shared_ptr<RoiReID> reid;
    std::shared_ptr<Detector> lightHead;
};

MMDetectionConfig headSettings(const std::string& version) {
    MMDetectionConfig settings = detectorSettings(MMDetectionTask::kHead, version, kMinHeadScore);
    settings.post_process.iou_threshold = kHeadOverlap;
    return settings;
}

Networks load(const OrqMultiPersonTrackerConfig& config, const EngineFactory& engines) {
    MMDetectionConfig head = headSettings(config.head_model_version);
    MMDetectionConfig lightHead = headSettings(config.light_head_model_version);
    MMDetectionConfig person = detectorSettings(MMDetectionTask::kPersonAlt, config.person_model_version,
                                                config.person_score_threshold);
    RoiReIDConfig reid = reidSettings(config.roi_reid_task_type);
    const std::array runtimes{&head.mnn_config, &lightHead.mnn_config, &person.mnn_config, &reid.mnn_config};
    // Has to come before the engines are made, because they are given these very settings. The
    // array points into the locals above.
    util::CreateSharedRuntime(runtimes);
    return {.head = engines.makeDetector(config.head_detector_model, head, config.head_engine),
            .person = engines.makeDetector(config.person_detector_model, person, config.person_engine),
            .reid = engines.makeReID(config.roi_reid, reid, config.roi_reid_engine),
            .lightHead =
                engines.makeDetector(config.light_head_detector_model, lightHead, config.light_head_engine)};
}

int check(const Networks& networks) {
    return checkEngines(
        {{networks.head->GetStatus(),
          "OrqMultiPersonTracker::SetParameterFromObject: failed to create head detector."},
         {networks.person->GetStatus(),
          "OrqMultiPersonTracker::SetParameterFromObject: failed to create person detector."},
         {networks.reid->GetStatus(),
          "OrqMultiPersonTracker::SetParameterFromObject: failed to create roi reid."},
         {networks.lightHead->GetStatus(),
          "OrqMultiPersonTracker::SetParameterFromObject: failed to create light head detector."}});
}

}  // namespace

OrqMultiPersonTracker::OrqMultiPersonTracker(const EngineFactory& engines)
    : engines_(engines), smoother_(kSmootherNoise) {}

// Defined here, where the types that the header only declares are complete, as `std::unique_ptr`
// needs to delete them.
OrqMultiPersonTracker::~OrqMultiPersonTracker() = default;

int OrqMultiPersonTracker::SetParameter(const std::string&, const std::string&) {
    VEXA_LOG_W("OrqMultiPersonTracker::SetParameter is deprecated, use SetParameterFromObject.");
    return status::kRecordNotSupported;
}

int OrqMultiPersonTracker::SetParameterFromObject(const TrackerConfig& config) {
    const auto* settings = dynamic_cast<const OrqMultiPersonTrackerConfig*>(&config);
    if (!settings) return status::kRecordNotSupported;
    // Everything is built in locals first, so an early return leaves the networks and trackers in
    // use untouched.
    auto view = std::make_unique<PeopleInView>();
    view->config = *settings;
    // The lead tracker takes a frame count modulo this interval, so 0 would divide by zero.
    view->config.person_update_interval = std::max(settings->person_update_interval, 1);
    view->config.max_mot_detections = std::max(settings->max_mot_detections, 0);
    if (const int status = checkReidRecord(settings->roi_reid_task_type, view->config.person_update_interval))
        return status;

    const Networks networks = load(view->config, engines_);
    if (const int status = check(networks)) return status;
    OrqPersonMotWrapper people;
    if (const int status = people.CreateTracker({.assoc_min_score = 0.1}, networks.person, networks.reid)) {
        VEXA_LOG_E("OrqMultiPersonTracker::SetParameterFromObject: failed to create person mot.");
        return status;
    }
    view->head_detector = networks.head;
    view->person_detector = networks.person;
    // Both trackers keep a reference to the view and read its config while they are constructed,
    // so it must be filled by now. Moving the pointer leaves the object in place. The old trackers
    // go while the old view still exists, and `view_` is set last because isReady takes it as a
    // sign that the others are there.
    lead_ = std::make_unique<OrqLeadMultiPersonTracker>(*view, std::move(people), networks.lightHead);
    everybody_ = std::make_unique<OrqNoLeadMultiPersonTracker>(*view);
    view_ = std::move(view);
    return status::kOk;
}

int OrqMultiPersonTracker::Init(const cv::Mat& image, std::int64_t frameIndex, const cv::Rect2d& box,
                                const std::string& targetClass) {
    if (!isReady()) return status::kInvalidTrack;
    // Comes before anything is cleared, so a refused call leaves the present tracking as it was.
    if (const int status = active().Check(image, box, targetClass)) return status;
    view_->person_detections.clear();
    view_->head_detections.clear();
    view_->tracked_boxes.clear();
    // The time without a target counts from here until it is first seen.
    lastSeen_ = frameIndex;
    box_ = centredQuarter(image.size());
    if (view_->config.use_box_smoother) box_ = smoother_.Init(box_);
    return active().Start(frameIndex, box);
}

int OrqMultiPersonTracker::Update(const cv::Mat& image, std::int64_t frameIndex, const cv::Rect2d&) {
    if (!isReady()) return status::kInvalidTrack;
    if (image.empty()) return refuse("OrqMultiPersonTracker::Update: the image is empty.");
    active().Follow(image, frameIndex);
    // The smoother also takes the boxes of frames in which the lead is missing but others are
    // framed. The fallback to the middle of the image, further down, bypasses it.
    const cv::Rect2d framed = SmoothResultBox(active().ComputeFramingBox(image.size()));
    if (active().SeesTarget()) {
        box_ = framed;
        lastSeen_ = frameIndex;
        return status::kOk;
    }
    box_ = centredQuarter(image.size());
    // With a limit of 30 and the target last seen at 100, index 130 still means missing and 131
    // lost. Neither ends the tracking: the next Update goes on looking.
    return frameIndex - lastSeen_ <= view_->config.max_lost_frames ? status::kTargetMissing
                                                                   : status::kTargetLost;
}

std::vector<TrackedBox> OrqMultiPersonTracker::GetTrackedBoxes() const {
    return view_ ? view_->tracked_boxes : std::vector<TrackedBox>();
}

bool OrqMultiPersonTracker::GetPersonDetection(const cv::Mat& image, std::vector<ObjectDetection>& found,
                                               bool detect) {
    if (!isReady()) return false;
    if (detect && !active().UpdatePersonDetection(image, kMinPersonScore)) {
        VEXA_LOG_E("OrqMultiPlaneTracker::GetPersonDetection: failed to detect person from image.");
        return false;
    }
    // Leaves the shared list empty. Without a lead that list also tells where to look for heads,
    // so the search gets an empty region until people are detected again.
    found = std::exchange(view_->person_detections, {});
    return true;
}

bool OrqMultiPersonTracker::GetHeadDetection(const cv::Mat& image, std::vector<ObjectDetection>& found,
                                             bool detect) {
    // Without `detect` the image isn't looked at, and the latest finds are handed out once: a
    // second call in a row gets none.
    if (!isReady() || (detect && !active().UpdateHeadDetection(image, kMinHeadScore))) return false;
    found = std::exchange(view_->head_detections, {});
    return true;
}

void OrqMultiPersonTracker::WatchHeadBoxDetections(const cv::Mat& image) {
    if (isReady()) lead_->WatchHeadBoxDetections(image);
}

bool OrqMultiPersonTracker::isReady() const {
    if (!view_) VEXA_LOG_E("OrqMultiPersonTracker: SetParameterFromObject hasn't succeeded yet.");
    return view_ != nullptr;
}

GroupTracker& OrqMultiPersonTracker::active() const {
    // Each tracker keeps its own state, and Init starts only the active one. After a first switch
    // to the lead mode nobody is the lead until Init is called again.
    return followsLead_ ? *lead_ : *everybody_;
}

/// A box of no size would pull the following ones away.
cv::Rect2d OrqMultiPersonTracker::SmoothResultBox(const cv::Rect2d& box) {
    if (!view_->config.use_box_smoother || box.empty()) return box;
    // A box that skips the update skips the prediction too, so the filter's state stays as it was.
    smoother_.Predict();
    return smoother_.Update(box);
}

}  // namespace vexa
