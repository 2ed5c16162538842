#include "tracking/controllers/faces/face_tracker.h"

#include <algorithm>
#include <cmath>
#include <tuple>

#include "tracking/controllers/settings/settings_file.h"
#include "tracking/faces/front_face.h"
#include "tracking/geometry/box_measures.h"
#include "tracking/geometry/boxes.h"
#include "vision/common/constants.h"
#include "vision/common/log.h"

namespace vexa {
namespace {

using namespace std::chrono_literals;
using std::chrono::milliseconds;

constexpr int kFramesPerComparison = 10;
/// The likeness from which on a face is the target's without doubt.
constexpr float kSure = 0.7f;

const IouTrackerConfig kCrowd{
    .lost_threshold = 3, .wrap_horizontally = false, .predictor_kind = PredictorKind::None};

/// What decides which engines are needed.
auto modelsOf(const auto& config) {
    return std::tie(config.detector_model, config.feat_model, config.landmark_model, config.head_model,
                    config.detector_engine);
}

std::shared_ptr<TrackSequence> findTrack(const OverlapTracker::Tracks& tracks, int id) {
    const auto found = std::ranges::find(tracks, id, &TrackSequence::id);
    return found == tracks.end() ? nullptr : *found;
}

}  // namespace

void FaceTracker::read(const Settings& file, Config& config) {
    const Settings models = file["model_path"];
    const Settings param = file["param"];
    config.detector_model = models.modelFile("detector_model");
    config.feat_model = models.modelFile("feat_model");
    config.landmark_model = models.modelFile("landmark_model");
    config.detector_engine = models.engine("detector_engine");
    config.max_lost_recover_ms = param.integer("max_lost_recover_ms");
    (void)param.integer("detect_interval");  // Every file has it, though it has no effect.
}

bool FaceTracker::hasEngines() const {
    return engines_ && modelsOf(engines_->madeFrom) == modelsOf(config_);
}

void FaceTracker::dropEngines() {
    engines_.reset();
    crowd_.reset();
}

std::shared_ptr<face_recognition::FaceEngine> FaceTracker::makeFaceEngine() const {
    const face_recognition::FaceEngineConfig config{.detect_model_path = config_.detector_model,
                                                    .feature_model_path = config_.feat_model,
                                                    .landmark_model_path = config_.landmark_model};
    return std::make_shared<face_recognition::FaceEngine>(config, config_.detector_engine, EngineType::MNN,
                                                          factory_);
}

int FaceTracker::start(const cv::Mat& image, std::int64_t time, const cv::Rect2d& box) {
    if (!engines_) {
        VEXA_LOG_E("%s: the tracker is not configured.", names_.tracker);
        return status::kRefused;
    }
    if (tracker_->Init(image, box) != status::kOk) {
        VEXA_LOG_E("%s: failed to init tracker algorithm.", names_.tracker);
        return status::kRefused;
    }
    VEXA_LOG_I("%s: Initialize at frame %ld with box [%f, %f] from [%f, %f].", names_.tracker,
               printedIndex(time), box.width, box.height, box.x, box.y);
    now_ = lastSeen_ = milliseconds(time);
    frame_ = 0;
    crowd_.emplace(image.size(), kCrowd);
    crowd_->Update({{.label = names_.followed, .score = 1, .box = box}}, frame_);
    targetId_ = crowd_->ActiveTracks().front()->id;
    comparedId_ = 0;
    isLost_ = false;
    visits_.clear();
    face_ = KnownFace();
    if (const auto face = ReadFace(*engines_->recognition, image, box)) learn(*face);
    return status::kOk;
}

int FaceTracker::Update(const cv::Mat& image, std::int64_t time, const cv::Rect2d& box) {
    if (!engines_ || !crowd_) {
        VEXA_LOG_E("%s: the tracker is not initialized.", names_.tracker);
        return status::kRefused;
    }
    now_ = milliseconds(time);
    box_ = box;
    ++frame_;
    std::vector<ObjectDetection> finds;
    if (engines_->followed->Detect(image, finds, /*do_nms=*/true) != status::kOk) {
        VEXA_LOG_E("%s::%s failed", names_.tracker, names_.detecting);
        return status::kRefused;
    }
    dropOversized(finds, image.size());
    crowd_->Update(finds, frame_);
    const bool wasLost = isLost_;
    if (wasLost)
        search(image);
    else if (frame_ % kFramesPerComparison == 0)
        compareNext(image);
    else
        follow();
    if (!wasLost) lastSeen_ = now_;
    if (isLost_) {
        const milliseconds limit(config_.max_lost_recover_ms);
        return now_ - lastSeen_ >= limit ? status::kTargetLost : status::kTargetMissing;
    }
    moveTo(box_);
    return status::kOk;
}

void FaceTracker::moveTo(const cv::Rect2d& box) {
    constexpr std::size_t kMostVisits = 1000;
    box_ = box;
    visits_.push_back({now_, box.area()});
    if (now_ - visits_.front().time >= 5s || visits_.size() > kMostVisits) visits_.pop_front();
}

/// Something much larger than the target, which fills a good part of the image, is somebody in front of it.
void FaceTracker::dropOversized(std::vector<ObjectDetection>& finds, cv::Size image) const {
    double limit = 0.2 * image.area();
    for (const Visit& visit : visits_)
        limit = std::max(limit, 5 * visit.area);
    std::erase_if(finds, [&](const ObjectDetection& find) { return find.box.area() > limit; });
}

void FaceTracker::follow() {
    if (const auto track = findTrack(crowd_->ActiveTracks(), targetId_))
        box_ = track->LastBox();
    else
        isLost_ = !findTrack(crowd_->LostTracks(), targetId_);
}

void FaceTracker::search(const cv::Mat& image) {
    if (face_.isEmpty())
        takeNearest();
    else if (!takeNearby())
        compareNext(image);
}

/// The tracks take turns.
void FaceTracker::compareNext(const cv::Mat& image) {
    const OverlapTracker::Tracks& tracks = crowd_->ActiveTracks();
    if (tracks.empty()) return;
    const auto last = std::ranges::find(tracks, comparedId_, &TrackSequence::id);
    const bool beginsAnew = last == tracks.end() || std::next(last) == tracks.end();
    const TrackSequence& candidate = beginsAnew ? *tracks.front() : **std::next(last);
    comparedId_ = candidate.id;
    if (isTarget(image, candidate))
        goOnWith(candidate, kSure);
    else if (const auto own = findTrack(tracks, targetId_))
        box_ = own->LastBox();
}

/// Whether another track has the target's face. From the target's own it learns.
bool FaceTracker::isTarget(const cv::Mat& image, const TrackSequence& track) {
    const auto face = ReadFace(*engines_->recognition, image, faceAt(image, track.LastBox()));
    if (!face) return false;
    if (track.id != targetId_) return !face_.isEmpty() && isConvincing(*face);
    learn(*face);
    return false;
}

void FaceTracker::learn(const ObjectDetection& face) {
    const bool isFirst = face_.isEmpty();
    likeness_ = isFirst ? kSure : face_.LikenessTo(face.feature, *engines_->recognition);
    // A face without doubt would add nothing, and one that is too different may be somebody else's.
    const bool isUseful = isFirst || (likeness_ > 0.2 && likeness_ < kSure);
    if (isUseful && face_recognition::IsFrontFace(face)) face_.Add(face.feature);
}

bool FaceTracker::isConvincing(const ObjectDetection& face) const {
    const std::chrono::duration<double, std::milli> away = now_ - lastSeen_;
    const auto caution = static_cast<float>(1 - away.count() / std::max(config_.caution_ms, 1));
    const float likeness = face_.LikenessTo(face.feature, *engines_->recognition);
    if (likeness <= kSure * std::max(caution, 1.15f * kSure)) return false;
    return isLost_ ? face.box.area() > 0.6 * caution * box_.area() : likeness > likeness_ + 0.2;
}

/// If the target was lost only just now, whoever is near its last place is taken for it.
bool FaceTracker::takeNearby() {
    if (!config_.occ_active || now_ - lastSeen_ > 100ms) return false;
    for (const auto& track : crowd_->ActiveTracks()) {
        const cv::Rect2d& box = track->LastBox();
        const cv::Point2d away = centreOf(box) - centreOf(box_);
        if (std::abs(away.x) >= 1.2 * box.width || std::abs(away.y) >= 2 * box.height) continue;
        goOnWith(*track, kSure / 2);
        return true;
    }
    return false;
}

void FaceTracker::takeNearest() {
    const OverlapTracker::Tracks& tracks = crowd_->ActiveTracks();
    const auto nearest = std::ranges::min_element(
        tracks, {}, [&](const auto& track) { return util::BoxCenterDistance(track->LastBox(), box_); });
    if (nearest != tracks.end()) goOnWith(**nearest, kSure);
}

void FaceTracker::goOnWith(const TrackSequence& track, float likeness) {
    box_ = track.LastBox();
    targetId_ = track.id;
    likeness_ = likeness;
    isLost_ = false;
}

}  // namespace vexa
