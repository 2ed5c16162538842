#pragma once

#include <memory>
#include <optional>
#include <vector>

#include "tracking/crowds/people/det_batch.h"
#include "tracking/crowds/people/feature_bank.h"
#include "tracking/crowds/people/mot_frame_config.h"
#include "tracking/crowds/people/presence.h"

namespace vexa::mot_frame {

enum class TrackState {
    kActive = 1,         ///< Seen in the latest frame.
    kLostShortTime = 2,  ///< Missed for a few frames.
    kLostLongTime = 3,   ///< Missed for so long that only his looks can tell him.
    kRemoved = 4,        ///< Given up.
};

/// Where a person was in one frame.
struct FrameRect {
    int frame_id = 0;
    cv::Rect2d box;
    std::vector<cv::Point2f> keypoints;  ///< Those of the detection, as are their scores.
    std::vector<float> keypoint_scores;
    CorrStatus status = CorrStatus::kPredicted;
};

/// One person over time: his last place, when he was seen, and a limited number of his looks. Frame numbers
/// never go back.
class TrackSeq {
public:
    TrackSeq(int id, int frame, const Sighting& first, cv::Size image, const MotFrameConfig& config);

    /// The id becomes a lower one when this turns out to be a person who was lost.
    [[nodiscard]] int TrackId() const { return id_; }
    [[nodiscard]] TrackState State() const { return state_; }
    /// The number of frames in a row in which he was missed.
    [[nodiscard]] int LostCount() const { return lostCount_; }
    [[nodiscard]] const FrameRect& LastRect() const { return last_; }
    [[nodiscard]] const cv::Rect2d& LastBox() const { return last_.box; }
    [[nodiscard]] const FeatureBank& PersonBank() const { return personBank_; }
    [[nodiscard]] const FeatureBank& FaceBank() const { return faceBank_; }

    /// From 0 for the same place to 1 for places without overlap or another class.
    [[nodiscard]] double IouDistance(const ObjectDetection& person) const;
    /// Between the centres, in pixels; infinite if the classes differ.
    [[nodiscard]] double EouDistance(const ObjectDetection& person) const;

    /// Moves the last place to where he should be by now, if the configuration names a predictor.
    void Predict(int frame);
    void Update(int frame, const Sighting& sighting);
    void MarkMissed(int frame);
    /// Forgets his looks.
    void MarkRemoved();
    /// Whether he was seen in four frames, or in fewer without an interruption.
    [[nodiscard]] bool IsConfirmed(int frame) const;

    /// Remembers the looks of the latest sighting if they are surely his own: nobody has covered him lately.
    void AddPersonFeature(const Sighting& latest);
    void UpdateFaceBank(const Sighting& latest) { faceBank_.Offer(latest.face_feat, last_.frame_id); }

    /// Whether a lost track is the same person.
    [[nodiscard]] bool ShouldMerge(const TrackSeq& lost) const;
    /// Takes over what the lost track knows, and its id if that is lower.
    void MergeWith(const TrackSeq& lost);

private:
    int id_;
    int classId_;
    MotFrameConfig config_;
    TrackState state_ = TrackState::kActive;
    int lostCount_ = 0;
    int sightings_ = 0;
    int isolatedRun_ = 0;                 ///< His latest sightings in a row in which nobody was near him.
    std::optional<int> lastDisturbance_;  ///< The last frame in which he was lost or covered.
    FrameRect last_;
    Presence presence_;
    std::shared_ptr<TrackPredictorBase> predictor_;
    FeatureBank personBank_{kPersonBank};
    FeatureBank faceBank_{kFaceBank};
};

}  // namespace vexa::mot_frame
