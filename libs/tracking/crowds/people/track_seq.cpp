/*
 * Keeps what is known of one person and derives from it his state, his distance to detections and
 * whether two tracks are one. In each frame `Predict` may move his place, then either `Update` or
 * `MarkMissed` records what happened. The counts they keep decide later when looks are remembered
 * and when he is given up. `last_` can be a guess, while `presence_` holds real sightings only.
 */
#include "tracking/crowds/people/track_seq.h"

#include <algorithm>
#include <limits>

#include "tracking/geometry/box_measures.h"

namespace vexa::mot_frame {
namespace {

/// How many sightings confirm a track, whatever was between them.
constexpr int kConfirmingSightings = 4;
/// The number of gallery periods after a disturbance until looks are remembered again.
constexpr int kCalmPeriods = 6;
/// A person lost for longer than this is recognised by his looks, or by his face alone.
constexpr int kLostForPersonMerge = 10;
constexpr int kLostForFaceMerge = 90;

/// A limit of -1 stands for none.
bool isWithin(int count, int limit) {
    // As an unsigned number -1 is the largest there is, so every count is within it.
    return static_cast<unsigned>(count) <= static_cast<unsigned>(limit);
}

}  // namespace

TrackSeq::TrackSeq(int id, int frame, const Sighting& first, cv::Size image, const MotFrameConfig& config)
    : id_(id), classId_(first.person.class_id), config_(config), presence_(frame, first.person.box) {
    // Comes before the predictor exists, so that the predictor doesn't get its starting box twice.
    // `presence_` already holds this frame, and adding it again changes nothing.
    Update(frame, first);
    predictor_ = CreateTrackPredictor(image, first.person.box, config.predictor_kind);
}

double TrackSeq::IouDistance(const ObjectDetection& person) const {
    return person.class_id == classId_ ? 1 - util::BoxVerticalIoU(last_.box, person.box) : 1;
}

double TrackSeq::EouDistance(const ObjectDetection& person) const {
    return person.class_id == classId_ ? util::BoxCenterDistance(last_.box, person.box)
                                       : std::numeric_limits<double>::infinity();
}

void TrackSeq::Predict(int frame) {
    // Replaces the whole place: the key points are gone and the status is `kPredicted` until the
    // next `Update`.
    if (predictor_) last_ = {.frame_id = frame, .box = predictor_->Propagate()};
}

void TrackSeq::Update(int frame, const Sighting& sighting) {
    const ObjectDetection& person = sighting.person;
    last_ = {frame, person.box, person.keypoints, person.keypoint_scores, sighting.status};
    presence_.Add(frame, person.box);
    if (predictor_) predictor_->Update(person.box);
    state_ = TrackState::kActive;
    lostCount_ = 0;
    ++sightings_;
    isolatedRun_ = sighting.status == CorrStatus::kIsolated ? isolatedRun_ + 1 : 0;
    if (sighting.status == CorrStatus::kOverlapped) lastDisturbance_ = frame;
}

void TrackSeq::MarkMissed(int frame) {
    ++lostCount_;
    lastDisturbance_ = frame;
    // Both limits count from the last sighting. With 5 and -1, misses 1 to 5 are short and all
    // later ones long; with 5 and 30, the 31st miss removes him.
    if (isWithin(lostCount_, config_.max_lost_short))
        state_ = TrackState::kLostShortTime;
    else if (isWithin(lostCount_, config_.max_lost_long))
        state_ = TrackState::kLostLongTime;
    else
        MarkRemoved();
}

void TrackSeq::MarkRemoved() {
    state_ = TrackState::kRemoved;
    // Puts the last real sighting back in place of the guess.
    if (predictor_) last_ = {.frame_id = presence_.LastFrame(), .box = presence_.LastBox()};
    personBank_.Clear();
    faceBank_.Clear();
}

bool TrackSeq::IsConfirmed(int frame) const {
    if (sightings_ >= kConfirmingSightings) return true;
    // Seen in frames 1 and 2 and missed in 3, he still counts as confirmed. Seen again in 4, he
    // has three sightings with a gap and doesn't. One sighting counts only in its own frame.
    return sightings_ == 1 ? presence_.LastFrame() == frame : !presence_.WasInterrupted();
}

void TrackSeq::AddPersonFeature(const Sighting& latest) {
    const int period = config_.person_gallery_period;
    // With a period of 1, a disturbance in frame 10 keeps looks out up to frame 16. An empty bank
    // doesn't wait for that, only for the isolated run.
    const bool isCalm = !lastDisturbance_ || last_.frame_id - *lastDisturbance_ > kCalmPeriods * period;
    if (isolatedRun_ >= std::max(period - 1, 1) && (isCalm || personBank_.IsEmpty()))
        personBank_.Offer(latest.person_feat, last_.frame_id);
}

bool TrackSeq::ShouldMerge(const TrackSeq& lost) const {
    if (lost.lostCount_ <= kLostForPersonMerge || lost.presence_.LastFrame() >= presence_.LastFrame())
        return false;
    if (personBank_.IsEmpty() || lost.personBank_.IsEmpty()) return false;
    if (presence_.Complements(lost.presence_) && personBank_.IsOfSamePerson(lost.personBank_)) return true;
    return lost.lostCount_ > kLostForFaceMerge && faceBank_.IsOfSamePerson(lost.faceBank_);
}

void TrackSeq::MergeWith(const TrackSeq& lost) {
    presence_.Absorb(lost.presence_);
    sightings_ += lost.sightings_;
    personBank_.Absorb(lost.personBank_);
    // The face bank goes with the id: the track with the lower id keeps its faces, and those of
    // the other are dropped.
    if (lost.id_ > id_) return;
    id_ = lost.id_;
    faceBank_.Clear();
    faceBank_.Absorb(lost.faceBank_);
}

}  // namespace vexa::mot_frame
