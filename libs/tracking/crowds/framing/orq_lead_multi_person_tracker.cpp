/*
 * Keeps several people in view and the lead's head away from the edges. Each followed frame
 * refreshes either the people, whose poses also give the heads, or only the heads, through their
 * own detector. Then the boxes in the shared `PeopleInView` are rebuilt, and both the framing box
 * and the answer whether the target is seen come from them. Start can only choose a lead among
 * tracks that already exist.
 */
#include "tracking/crowds/framing/orq_lead_multi_person_tracker.h"

#include <algorithm>

#include "tracking/controllers/plane_tracker.h"
#include "tracking/controllers/refusals.h"
#include "tracking/crowds/framing/person_pose.h"
#include "tracking/crowds/framing/regions.h"
#include "tracking/geometry/box_measures.h"
#include "tracking/geometry/boxes.h"
#include "vision/common/log.h"

namespace vexa {
namespace {

using mot_frame::TrackState;

constexpr int kNoLead = -1;
constexpr double kSmallestTarget = 5;
constexpr double kTargetCover = 0.5;  ///< A person has to cover more of the target box than this.
constexpr float kMinHeadScore = 0.1f;
constexpr std::int64_t kUnitsPerFrame = 33;  ///< Of the frames' indices, which are times as a rule.

/// The middle of a view as long as the frame that has the people in its own middle, unless it has to move to
/// keep the lead's head away from its ends. All are places along one side of the frame.
double middleOfView(double people, double head, double frame, double margin) {
    // Moves the view only as far as the head needs. With the people at 500, the head at 900, a
    // frame of 1000 and a margin of 0.2, the head would be at 900 in the view. It is held at 800,
    // so the middle moves to 600.
    const double headInView = head - (people - frame / 2);
    const double wanted = std::max(margin * frame, std::min(headInView, (1 - margin) * frame));
    return head - wanted + frame / 2;
}

}  // namespace

OrqLeadMultiPersonTracker::OrqLeadMultiPersonTracker(PeopleInView& view, OrqPersonMotWrapper people,
                                                     std::shared_ptr<Detector> lightHeadDetector)
    : view_(view),
      people_(view, std::move(people)),
      heads_(view.config.head_filter_noise),
      lightHeadDetector_(std::move(lightHeadDetector)) {}

int OrqLeadMultiPersonTracker::Check(const cv::Mat& image, const cv::Rect2d& target,
                                     const std::string& targetClass) const {
    if (targetClass != label::kPerson) return refuse("OrqLeadMultiPersonTracker: Target class match failed");
    if (image.empty()) return refuse("OrqLeadMultiPersonTracker: Init is failed.");
    // Written as a negation so that a NaN side is refused too, like one of exactly 5.
    if (!(target.width > kSmallestTarget && target.height > kSmallestTarget))
        return refuse("OrqLeadMultiPersonTracker: Target bbox is too small.");
    return status::kOk;
}

int OrqLeadMultiPersonTracker::Start(std::int64_t frameIndex, const cv::Rect2d& target) {
    lastPersonUpdate_ = lastMerge_ = frameIndex;
    framesSinceStart_ = 0;
    // Stored even if nobody is found, so a failed start also drops the former lead.
    leadId_ = FindTargetTrackId(target);
    if (leadId_ == kNoLead) return status::kTargetLost;
    people_.Select(leadId_);
    heads_.UpdateFromPoses(people_.GetAllPersonTracks());
    UpdateTrackedBoxes();
    return status::kOk;
}

/// The active track of whoever is in the target box: with his head, or else with the most of him.
int OrqLeadMultiPersonTracker::FindTargetTrackId(const cv::Rect2d& target) const {
    int best = kNoLead;
    double mostCover = kTargetCover;
    for (const auto& person : people_.GetActiveTracks()) {
        // The first person with enough cover and a head in the target wins at once, even over one
        // who covers more. Otherwise the first of equals stays, and a cover of exactly 0.5 isn't
        // enough.
        const double cover = util::BoxCoverRatio(target, person->LastBox());
        if (cover > kTargetCover && hasHeadIn(target, PersonPose(*person))) return person->TrackId();
        if (cover <= mostCover) continue;
        best = person->TrackId();
        mostCover = cover;
    }
    return best;
}

void OrqLeadMultiPersonTracker::Follow(const cv::Mat& image, std::int64_t frameIndex) {
    ++frameCount_;
    ++framesSinceStart_;
    if (isTimeForPeople(frameIndex)) {
        lastPersonUpdate_ = frameIndex;
        people_.Update(image);
        heads_.UpdateFromPoses(people_.GetAllPersonTracks());
    } else {
        if (!UpdateHeadDetection(image, kMinHeadScore))
            VEXA_LOG_E("OrqLeadMultiPersonTracker::Update update head detection failed.");
        heads_.UpdateFromDetections(people_.GetActiveTracks(), view_.head_detections, frameCount_);
        // Merging is considered only on frames that didn't update the people.
        if (isTimeToMerge(frameIndex)) {
            lastMerge_ = frameIndex;
            MergeSameTrack();
        }
    }
    UpdateTrackedBoxes();
}

bool OrqLeadMultiPersonTracker::isTimeForPeople(std::int64_t frameIndex) const {
    const std::int64_t interval = view_.config.person_update_interval;
    // With an interval of 3, people are due 99 units after their last update: on the third frame
    // at 33 ms each, on the seventh at 16 ms.
    if (view_.config.intervals_in_milliseconds)
        return frameIndex - lastPersonUpdate_ >= interval * kUnitsPerFrame;
    // Here 3 means heads on frames 1 and 2, people on frame 3. The interval must not be 0, which
    // `SetParameterFromObject` ensures.
    return framesSinceStart_ % interval == 0;
}

bool OrqLeadMultiPersonTracker::isTimeToMerge(std::int64_t frameIndex) const {
    return view_.config.merge_same_tracks &&
           frameIndex - lastMerge_ >= view_.config.merge_interval * kUnitsPerFrame;
}

void OrqLeadMultiPersonTracker::MergeSameTrack() {
    for (const mot_frame::MergedTrack& merged : people_.MergeSameTrack()) {
        heads_.Merge(merged);
        // The lead is found by id alone, so he has to take over the new one. Checking after each
        // merge covers chains: if 7 becomes 4 and then 4 becomes 2, he ends as 2.
        if (leadId_ == merged.replaced_id) leadId_ = merged.track_id;
    }
}

bool OrqLeadMultiPersonTracker::UpdatePersonDetection(const cv::Mat& image, float minScore) {
    return people_.UpdatePersonDetection(image, minScore);
}

bool OrqLeadMultiPersonTracker::UpdateHeadDetection(const cv::Mat& image, float minScore) {
    if (view_.DetectHeads(image, people_.LastPlaces(), minScore)) return true;
    VEXA_LOG_E("OrqMultiPlaneProcessor::UpdateHeadDetection: failed to detect head from image.");
    return false;
}

void OrqLeadMultiPersonTracker::WatchHeadBoxDetections(const cv::Mat& image) {
    // Uses the same frame counter as Follow. The tracked boxes aren't rebuilt here, so a head
    // found now can't show in them before the next Follow or Start.
    heads_.WatchHeadBoxDetections(people_.GetActiveTracks(), people_.Ids(), image, *lightHeadDetector_,
                                  frameCount_);
}

bool OrqLeadMultiPersonTracker::SeesTarget() const {
    return std::ranges::any_of(view_.tracked_boxes, [](const TrackedBox& person) {
        return person.is_lead && person.status == status::kOk;
    });
}

cv::Rect2d OrqLeadMultiPersonTracker::ComputeFramingBox(cv::Size frame) const {
    cv::Rect2d heads;
    cv::Rect2d leadHead;
    for (const TrackedBox& person : view_.tracked_boxes) {
        // Selected people count even while they are missing, if they still have a head. An empty
        // head box leaves the union as it is.
        if (person.selected) heads |= person.head_box;
        if (person.is_lead && person.status == status::kOk) leadHead = person.head_box;
    }
    if (heads.empty()) return centredQuarter(frame);
    if (leadHead.empty()) return heads;
    const cv::Point2d people = centreOf(heads);
    const cv::Point2d lead = centreOf(leadHead);
    const double margin = view_.config.border_margin_ratio;
    const cv::Point2d centre(middleOfView(people.x, lead.x, frame.width, margin),
                             middleOfView(people.y, lead.y, frame.height, margin));
    // The centre may have moved off the middle of the heads, so the farther side sets the size.
    // With heads from 100 to 900 and the centre at 600, the box spans 100 to 1100.
    const cv::Point2d before = centre - heads.tl();
    const cv::Point2d behind = heads.br() - centre;
    return boxAround(centre, {2 * std::max(before.x, behind.x), 2 * std::max(before.y, behind.y)});
}

void OrqLeadMultiPersonTracker::UpdateTrackedBoxes() {
    view_.tracked_boxes.clear();
    for (const auto& person : people_.GetAllPersonTracks()) {
        const bool isHere = person->State() == TrackState::kActive;
        const HeadInfo* head = heads_.Find(person->TrackId());
        TrackedBox box;
        if (head) {
            box.smoothed_head_box = head->SmoothedBox();
            box.head_box = head->Box();
        }
        box.id = person->TrackId();
        box.head_reliable = isHere && head && head->IsReliable();
        // Someone who is missing, or whose head isn't reliable, is shown by the last box of the
        // whole person.
        box.target_box = box.head_reliable ? box.smoothed_head_box : person->LastBox();
        box.selected = people_.IsSelected(*person);
        box.is_lead = box.id == leadId_;
        // The lead stays active even while he is missing.
        box.active = box.is_lead || (box.selected && box.head_reliable);
        box.status = isHere ? status::kOk : status::kTargetMissing;
        view_.tracked_boxes.push_back(box);
    }
}

}  // namespace vexa
