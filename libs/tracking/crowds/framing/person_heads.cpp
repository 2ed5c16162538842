/*
 * Keeps a head for each followed person, fed from two sources: an estimate out of his pose, and
 * heads that a detector found. UpdateFromPoses creates and drops the entries, so it has to run
 * before detections can be matched to them. Both sources end in HeadInfo::measure, which limits
 * the size by the person's box and moves the filter on. Each pose also shifts a count of doubt
 * that settles whether the head is reliable, while the frames since the last match decide whose
 * head is searched for up close.
 */
#include "tracking/crowds/framing/person_heads.h"

#include <algorithm>
#include <cmath>

#include "tracking/crowds/framing/head_pairing.h"
#include "tracking/crowds/framing/person_pose.h"
#include "tracking/crowds/framing/regions.h"
#include "tracking/geometry/box_measures.h"
#include "tracking/geometry/boxes.h"
#include "vision/common/constants.h"
#include "vision/common/log.h"

namespace vexa {
namespace {

using mot_frame::TrackList;
using mot_frame::TrackSeq;
using mot_frame::TrackState;

// A new head starts at 5, so a single bad pose makes 6 and the head unreliable. From 8 it takes
// six good poses to get down to 2 and be reliable again. From 3 to 5 the last verdict stands,
// which keeps it from flickering.
constexpr int kMostDoubt = 8;
constexpr int kDoubtful = 5;  ///< Above it a head isn't reliable any more.
constexpr int kSure = 3;      ///< Below it, it is again.

/// A pose that moves a head by less than this share of its size doesn't move it at all.
constexpr double kStill = 0.2;
/// For so many frames a detected head keeps its size, whatever the poses say.
constexpr int kKeepSizeFrames = 3000;

constexpr double kWatchedOverlap = 0.3;

/// The detection that holds the centre of the estimated head or overlaps it well. Null if there is none.
const ObjectDetection* bestHead(const std::vector<ObjectDetection>& found, const cv::Rect2d& estimate) {
    const ObjectDetection* best = nullptr;
    double highest = kWatchedOverlap;
    for (const ObjectDetection& one : found) {
        const double iou = util::BoxIoU(one.box, estimate);
        // Holding the estimate's centre is enough by itself. Any other head must overlap the
        // estimate by more than the bar, which starts at 0.3.
        if (!one.box.contains(centreOf(estimate)) && iou <= highest) continue;
        best = &one;
        highest = iou;
    }
    return best;
}

}  // namespace

// The order of the members in the class matters: filter_ gives smoothed_ its first value, so it
// has to be declared before it.
HeadInfo::HeadInfo(const cv::Rect2d& head, float filterNoise)
    : box_(head), filter_(filterNoise), smoothed_(filter_.Init(head)) {}

void HeadInfo::Estimate(const cv::Rect2d& estimate, const cv::Rect2d& person) {
    const cv::Point2d old = centreOf(box_);
    cv::Point2d centre = centreOf(estimate);
    // Each axis is judged alone. With an estimate 50 wide, a shift of 9 in x is ignored and one of
    // 12 is taken in full, so small jitter of the joints doesn't shake the box.
    if (std::abs(centre.x - old.x) < kStill * estimate.width) centre.x = old.x;
    if (std::abs(centre.y - old.y) < kStill * estimate.height) centre.y = old.y;
    measure(boxAround(centre, framesSinceMatch_ < kKeepSizeFrames ? box_.size() : estimate.size()), person);
}

void HeadInfo::SeePose(bool isReliable) {
    doubt_ = std::clamp(doubt_ + (isReliable ? -1 : 1), 0, kMostDoubt);
    if (doubt_ < kSure) isReliable_ = true;
    if (doubt_ > kDoubtful) isReliable_ = false;
}

void HeadInfo::Match(const cv::Rect2d& detected, const cv::Rect2d& person, std::int64_t frame) {
    measure(detected, person);
    CountFrom(frame);
}

void HeadInfo::Miss(std::int64_t frame) {
    Coast();
    // A head that was never matched counts from frame 0, so its gap is the frame number itself and
    // it comes early when missed heads are looked for.
    framesSinceMatch_ = frame - lastMatchFrame_;
}

// Each update without him counts as a bad pose: from a doubt of 0, six of them make the head
// unreliable. The flag makes the next measurement start the filter anew, so that the smoothed box
// doesn't glide over from the old place.
void HeadInfo::Lose() {
    isLost_ = true;
    SeePose(false);
}

void HeadInfo::CountFrom(std::int64_t frame) {
    lastMatchFrame_ = frame;
    framesSinceMatch_ = 0;
}

void HeadInfo::measure(const cv::Rect2d& head, const cv::Rect2d& person) {
    // Both sides are bound by the person's width, not his height. If he is 100 wide, a detected
    // head of 8 by 9 becomes 10 by 12 around the same centre, and neither side can exceed 100.
    box_ = boxAround(centreOf(head), {std::min(person.width, std::max(head.width, 0.1 * person.width)),
                                      std::min(person.width, std::max(head.height, 0.12 * person.width))});
    if (isLost_) {
        smoothed_ = filter_.Init(box_);
    } else {
        filter_.Predict();
        smoothed_ = filter_.Update(box_);
    }
    isLost_ = false;
}

const HeadInfo* PersonHeads::Find(int personId) const {
    const auto found = heads_.find(personId);
    return found == heads_.end() ? nullptr : &found->second;
}

void PersonHeads::UpdateFromPoses(const TrackList& people) {
    std::erase_if(heads_, [&](const auto& head) {
        return std::ranges::none_of(people, [&](const auto& one) { return one->TrackId() == head.first; });
    });
    for (const auto& person : people)
        updateFromPose(*person);
}

void PersonHeads::updateFromPose(const TrackSeq& person) {
    const auto known = heads_.find(person.TrackId());
    if (person.State() != TrackState::kActive) {
        if (known != heads_.end()) known->second.Lose();
        return;
    }
    const PersonPose pose(person);
    const auto estimate = EstimateHeadBox(pose);
    if (known == heads_.end()) {
        if (estimate) heads_.emplace(person.TrackId(), HeadInfo(*estimate, filterNoise_));
        return;
    }
    HeadInfo& head = known->second;
    // Without an estimate only the filter steps on. Box() and SmoothedBox() stay as they were
    // until the next measurement.
    estimate ? head.Estimate(*estimate, pose.box) : head.Coast();
    head.SeePose(IsPersonPoseReliable(pose));
}

void PersonHeads::UpdateFromDetections(const TrackList& inView, const std::vector<ObjectDetection>& heads,
                                       std::int64_t frame) {
    struct Visible {
        HeadInfo& head;
        const cv::Rect2d& person;
    };
    // These refer to the heads in the map itself, so that matching changes them in place. No entry
    // may be erased before the last loop is done.
    std::vector<Visible> visible;
    for (const auto& person : inView) {
        const auto known = heads_.find(person->TrackId());
        if (known != heads_.end()) visible.push_back({known->second, person->LastBox()});
    }
    // Holds, for each entry of `visible`, the index of its detection, or a negative number if it
    // got none. People without a head yet take no part.
    const std::vector<int> matches =
        pairHeads(costsOf(visible, heads, [](const Visible& one, const ObjectDetection& found) {
            const cv::Rect2d& head = one.head.Box();
            return headCost(util::BoxIoU(head, found.box), util::BoxCoverRatio(head, found.box));
        }));
    for (std::size_t i = 0; i < visible.size(); ++i) {
        const auto& [head, person] = visible[i];
        matches[i] >= 0 ? head.Match(heads[matches[i]].box, person, frame) : head.Miss(frame);
    }
}

void PersonHeads::WatchHeadBoxDetections(const TrackList& inView, const std::set<int>& chosen,
                                         const cv::Mat& image, Detector& detector, std::int64_t frame) {
    const TrackSeq* person = mostMissed(inView, chosen);
    if (!person) return;
    const cv::Rect2d& box = person->LastBox();
    // mostMissed has already asked for a reliable pose, so the estimate is missing only if the
    // person's box is empty. The side is then zero too, and the empty region ends the search
    // below.
    const cv::Rect2d estimate = EstimateHeadBox(PersonPose(*person)).value_or(cv::Rect2d());
    // For a person of 80 by 200 the square has sides of 160, less what lies outside the image.
    const cv::Rect region =
        squareAround(centreOf(estimate), 2 * std::min(box.width, box.height), image.size());
    if (region.empty()) return;
    std::vector<ObjectDetection> found;
    if (!detectIn(detector, image, region, label::kHead, 0, found)) {
        VEXA_LOG_E("Orq2HeadTracker::CreateHeadBox Detect failed");
        VEXA_LOG_E("OrqMultiPlaneProcessor::WatchHeadBoxDetections get roi head detection failed.");
        return;
    }
    // The entry surely exists, as mostMissed passes over people without a head.
    HeadInfo& head = heads_.at(person->TrackId());
    head.CountFrom(frame);  // Also when it isn't found, so that others come first.
    if (const ObjectDetection* best = bestHead(found, estimate)) head.Match(best->box, box, frame);
}

const TrackSeq* PersonHeads::mostMissed(const TrackList& inView, const std::set<int>& chosen) const {
    const TrackSeq* result = nullptr;
    // Starting at 0 leaves out heads that were matched in the latest search. Of equally long gaps
    // the first in the list wins.
    std::int64_t longest = 0;
    for (const auto& person : inView) {
        const HeadInfo* head = Find(person->TrackId());
        if (!head || head->FramesSinceMatch() <= longest || !chosen.contains(person->TrackId()) ||
            person->LastRect().status != mot_frame::CorrStatus::kIsolated ||
            !IsPersonPoseReliable(PersonPose(*person)))
            continue;
        result = person.get();
        longest = head->FramesSinceMatch();
    }
    return result;
}

void PersonHeads::Merge(const mot_frame::MergedTrack& merged) {
    for (const int id : {merged.track_id, merged.replaced_id}) {
        const HeadInfo* head = Find(id);
        if (head && head->IsLost()) heads_.erase(id);
    }
    // The head moves to the id that stays, but insert changes nothing if that id still has one. If
    // 7 is merged into 3 and 3's head was lost, it was erased above and 7's takes its place; if
    // both are in sight, 3's stays.
    auto moved = heads_.extract(merged.replaced_id);
    if (moved.empty()) return;
    moved.key() = merged.track_id;
    heads_.insert(std::move(moved));
}

}  // namespace vexa
