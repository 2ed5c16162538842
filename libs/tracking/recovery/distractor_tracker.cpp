/*
 * Keeps tracks of a target and of the other people in view. Each update shifts them by the
 * target's motion, pairs them with the detected people by box overlap, turns to looks where people
 * are crowded and the overlap is unclear, and then drops, starts and merges tracks. The target is
 * the track at the front with the id 0, and much of the code relies on that place. Without it an
 * update does nothing until `Init` runs again.
 */
#include "tracking/recovery/distractor_tracker.h"

#include <algorithm>
#include <limits>
#include <optional>

#include "tracking/detection/detections.h"
#include "tracking/geometry/box_measures.h"
#include "tracking/geometry/boxes.h"
#include "tracking/recovery/distractor_match.h"
#include "tracking/reid/feature_rows.h"
#include "tracking/reid/roireid_context.h"
#include "vision/common/constants.h"
#include "vision/common/status.h"

namespace vexa {
namespace {

constexpr float kLeastScore = 0.4f;
constexpr float kLeastFirstScore = 0.5f;
// A box cost is 1 - GIoU, which runs from 0 for equal boxes towards 2 for small ones far apart. At
// 1 the GIoU is 0.
constexpr float kBoxCostLimit = 1;
constexpr float kLooksCostLimit = 0.25f;
constexpr float kClearCost = 0.6f;
constexpr float kRecheckedCost = 1.6f;
constexpr std::size_t kMostCompared = 5;

using Tracks = std::vector<DistractorTrack>;

/// The people in one image, those nearest to the target first. Their looks are extracted when they are first
/// asked for.
class People {
public:
    // The detections are filtered and sorted before `features_` gets its size, so that one index
    // serves both lists. Index 0 has the highest GIoU with the target.
    People(const cv::Mat& image, Detector& detector, RoiReID& reid, const cv::Rect2d& target)
        : image_(image), reid_(reid), detections_(detectClass(detector, image, label::kPerson)) {
        std::erase_if(detections_, [](const ObjectDetection& one) { return one.score < kLeastScore; });
        std::ranges::stable_sort(detections_, std::greater(),
                                 [&](const ObjectDetection& one) { return util::BoxGIoU(one.box, target); });
        features_.resize(detections_.size());
    }

    [[nodiscard]] std::size_t count() const { return detections_.size(); }
    [[nodiscard]] const ObjectDetection& operator[](std::size_t index) const { return detections_[index]; }

    /// Empty if it can't be extracted.
    [[nodiscard]] const cv::Mat& feature(std::size_t index) {
        auto& feature = features_[index];
        // The optional tells a feature not asked for yet from one that failed: a failure is kept
        // as an empty matrix and isn't tried again.
        if (!feature) feature = featureAt(detections_[index].box);
        return *feature;
    }
    [[nodiscard]] cv::Mat featureAt(const cv::Rect2d& box) const {
        cv::Mat feature;
        const cv::Rect visible = pixelsOf(box, image_.size());
        return reid_.Extract(image_, {visible}, feature) == status::kOk ? feature : cv::Mat();
    }

private:
    const cv::Mat& image_;
    RoiReID& reid_;
    std::vector<ObjectDetection> detections_;
    std::vector<std::optional<cv::Mat>> features_;
};

/// Infinite if one of the features is unknown.
float distanceOf(const cv::Mat& a, const cv::Mat& b) {
    // An unknown candidate never wins a `<` against the present one, while a known candidate beats
    // an unknown one.
    if (a.empty() || b.empty()) return std::numeric_limits<float>::infinity();
    cv::Mat distances;
    util::CosineDistanceMatrix(a, b, distances);
    return distances.at<float>(0);
}

DistractorMatch matchBoxes(const Tracks& tracks, const People& people) {
    CostMatrix costs(tracks.size(), std::vector<float>(people.count()));
    for (std::size_t track = 0; track < tracks.size(); ++track) {
        for (std::size_t person = 0; person < people.count(); ++person)
            costs[track][person] =
                static_cast<float>(1 - util::BoxGIoU(tracks[track].box(), people[person].box));
    }
    DistractorMatch match(std::move(costs));
    match.Match(kBoxCostLimit);
    return match;
}

DistractorMatch matchLooks(const Tracks& tracks, People& people) {
    // Only the people nearest to the target are compared, which bounds the number of extractions.
    // A column means the same person as in `matchBoxes`.
    const std::size_t compared = std::min(people.count(), kMostCompared);
    CostMatrix costs(tracks.size(), std::vector<float>(compared));
    for (std::size_t track = 0; track < tracks.size(); ++track) {
        for (std::size_t person = 0; person < compared; ++person)
            costs[track][person] = distanceOf(tracks[track].feature(), people.feature(person));
    }
    DistractorMatch match(std::move(costs));
    match.Match(kLooksCostLimit);
    return match;
}

/// Whether the boxes alone tell which detection the target is.
bool isClear(const DistractorMatch& match) {
    const auto matched = match.matched();
    const auto nearest = match.nearest();
    // With a matched cost of 0.3, a nearest cost of 0.7 is clear and one of 0.5 isn't, as it must
    // exceed 0.6.
    return matched && (!nearest || (matched.cost < kClearCost && nearest.cost > 2 * matched.cost));
}

/// Gives the target a free detection in the place of its own if that looks more like it.
void SwapCheck(const DistractorTrack& target, People& people, DistractorMatch& match) {
    const auto matched = match.matched();
    const auto nearest = match.nearest();
    if (!match.HasFreeNearest()) return;
    const bool isBetter = people[matched.detection].score > people[nearest.detection].score;
    // With a higher score, a matched cost of 0.2 against 0.5 keeps its detection without a
    // comparison of features. At 0.3 the looks decide.
    if (isBetter && matched.cost < nearest.cost / 2) return;
    if (distanceOf(target.feature(), people.feature(nearest.detection)) <
        distanceOf(target.feature(), people.feature(matched.detection)))
        match.Accept(nearest.detection);
}

/// Gives the target the detection that was too far away if that looks more like it than what is in its place.
void RecheckRejected(const DistractorTrack& target, People& people, DistractorMatch& match) {
    const auto rejected = match.rejected();
    if (!rejected || rejected.cost > kRecheckedCost || rejected.cost > match.nearest().cost) return;
    if (distanceOf(target.feature(), people.feature(rejected.detection)) <
        distanceOf(target.feature(), people.featureAt(target.box())))
        match.Accept(rejected.detection);
}

DistractorMatch matchPeople(const Tracks& tracks, People& people, bool isCrowded) {
    DistractorMatch match = matchBoxes(tracks, people);
    if (isCrowded && !isClear(match)) {
        // The pairs found by looks go in before the second `Match`, which settles the rest by box
        // costs.
        match.ApplyFixedPairs(matchLooks(tracks, people));
        match.Match(kBoxCostLimit);
    } else {
        SwapCheck(tracks.front(), people, match);
        RecheckRejected(tracks.front(), people, match);
    }
    return match;
}

bool isCrowdedAround(const Tracks& tracks, const People& people) {
    std::vector<cv::Rect2d> boxes;
    for (const DistractorTrack& track : tracks)
        boxes.push_back(track.box());
    if (util::IsBoxOccluded(boxes, 0)) return true;
    boxes.clear();
    for (std::size_t person = 0; person < people.count(); ++person)
        boxes.push_back(people[person].box);
    return util::IsTargetCrowded(tracks.front().box(), boxes);
}

}  // namespace

void DistractorTracker::Init(const cv::Mat& image, const cv::Rect2d& box) {
    tracks_.clear();
    nextId_ = 0;
    isCrowded_ = false;
    People people(image, *detector_, *reid_, box);
    for (std::size_t person = 0; person < people.count(); ++person) {
        // The nearest person becomes the target even with a score between 0.4 and 0.5. With nobody
        // detected there is no target.
        if (person == 0 || people[person].score >= kLeastFirstScore)
            startTrack(people[person], people.feature(person));
    }
}

void DistractorTracker::Update(const cv::Mat& image, const cv::Rect2d& box) {
    if (!hasTarget()) return;
    // The tracks move first, so that the matching compares them with the detections at their
    // expected places in this image.
    moveTracks(box);
    People people(image, *detector_, *reid_, box);
    isCrowded_ = isCrowdedAround(tracks_, people);
    const DistractorMatch match = matchPeople(tracks_, people, isCrowded_);
    for (std::size_t track = 0; track < tracks_.size(); ++track) {
        const int person = match.detectionOf(track);
        if (person >= 0) tracks_[track].Update(people[person].score, people[person].box);
    }
    // `match` names tracks by position, so none may be removed before the loop above is through.
    dropLostTracks();
    for (std::size_t person = 0; person < people.count(); ++person) {
        // A person with a score of 0.45 can keep a track going but can't start one.
        if (!match.isMatched(static_cast<int>(person)) && people[person].score >= kLeastFirstScore)
            startTrack(people[person], people.feature(person));
    }
    mergeDuplicate();
}

DistractorTracker::State DistractorTracker::GetState(cv::Rect2d& box) const {
    if (!hasTarget()) return State::Lost;
    const DistractorTrack& target = tracks_.front();
    if (target.missedUpdates() > 0) return State::Unseen;
    box = target.box();
    return target.IsConfident() && !target.HasScaleJump() ? State::Confirmed : State::Doubtful;
}

void DistractorTracker::startTrack(const ObjectDetection& person, const cv::Mat& feature) {
    // `Init` sets the counter to 0 and starts the target first, so no later track can get the
    // target's id.
    tracks_.emplace_back(nextId_++, person.score, person.box, feature);
}

void DistractorTracker::moveTracks(const cv::Rect2d& targetBox) {
    // Taken before the target gets its new box. If its centre goes from (100, 50) to (110, 50),
    // the other boxes move 10 pixels to the right as well.
    const cv::Point2d motion = centreOf(targetBox) - centreOf(tracks_.front().box());
    tracks_.front().Append(targetBox);
    for (std::size_t track = 1; track < tracks_.size(); ++track)
        tracks_[track].Append(tracks_[track].box() + motion);
}

void DistractorTracker::dropLostTracks() {
    std::erase_if(tracks_, [&](const DistractorTrack& track) {
        // With a limit of 2 a track outlives two missed updates and goes at the third. The others
        // keep their order, so the target stays in front.
        return track.missedUpdates() > (track.id() == 0 ? limits_.target : limits_.distractors);
    });
}

void DistractorTracker::mergeDuplicate() {
    if (!hasTarget()) return;
    DistractorTrack& target = tracks_.front();
    const auto duplicate =
        std::find_if(tracks_.begin() + 1, tracks_.end(),
                     [&](const DistractorTrack& other) { return target.IsSameTrajectory(other); });
    if (duplicate == tracks_.end()) return;
    // If only the duplicate was seen, its score and box pass to the target before it is erased. At
    // most one duplicate ends per call.
    if (target.missedUpdates() > 0 && duplicate->missedUpdates() == 0)
        target.Update(duplicate->score(), duplicate->box());
    tracks_.erase(duplicate);
}

}  // namespace vexa
