/*
 * Frames everybody whose head is tracked, without a single target. Frames alternate between the
 * head detector and heads estimated from people's poses; both leave their finds in the view's
 * list, from which the head tracks are updated. Estimated heads first take the size of the known
 * heads they match. A track has to gather enough hits before it gets into the tracked boxes, whose
 * union is the framing box.
 */
#include "tracking/crowds/framing/orq_no_lead_multi_person_tracker.h"

#include <utility>

#include "tracking/controllers/plane_tracker.h"
#include "tracking/controllers/refusals.h"
#include "tracking/crowds/framing/head_pairing.h"
#include "tracking/crowds/framing/person_pose.h"
#include "tracking/geometry/box_measures.h"
#include "tracking/geometry/boxes.h"
#include "vision/common/log.h"

namespace vexa {
namespace {

constexpr float kMinHeadScore = 0.1f;
constexpr float kMinPersonScore = 0.3f;
constexpr int kConfirmingHits = 5;
constexpr int kMissesUntilUnselected = 3;

struct VirtualHead {
    cv::Rect2d head;
    cv::Rect2d person;
};

}  // namespace

OrqNoLeadMultiPersonTracker::OrqNoLeadMultiPersonTracker(PeopleInView& view)
    : view_(view), heads_({.filter_noise = view.config.head_filter_noise}) {}

int OrqNoLeadMultiPersonTracker::Check(const cv::Mat&, const cv::Rect2d&,
                                       const std::string& targetClass) const {
    if (targetClass == label::kPerson) return status::kOk;
    return refuse("OrqNoLeadMultiPersonTracker:Init match target class failed");
}

int OrqNoLeadMultiPersonTracker::Start(std::int64_t, const cv::Rect2d&) {
    // The head tracks outlast a start but have to be confirmed anew, so the list of tracked boxes
    // is empty right after it.
    hits_.clear();
    frameCount_ = 0;
    UpdateTrackedBoxes();
    return status::kOk;
}

void OrqNoLeadMultiPersonTracker::Follow(const cv::Mat& image, std::int64_t) {
    ++frameCount_;
    // The first frame after a start is number 1 and goes to the head detector, the second to the
    // poses.
    if (frameCount_ % 2 == 0)
        UpdateVirtualHeadDetection(image);
    else
        UpdateHeadDetection(image, kMinHeadScore);
    heads_.Update(view_.head_detections, frameCount_);
    UpdateTrackedBoxes();
}

cv::Rect2d OrqNoLeadMultiPersonTracker::ComputeFramingBox(cv::Size) const {
    cv::Rect2d all;
    for (const TrackedBox& head : view_.tracked_boxes)
        all |= head.head_box;
    return all;
}

bool OrqNoLeadMultiPersonTracker::UpdatePersonDetection(const cv::Mat& image, float minScore) {
    return view_.DetectPeople(image, /*region=*/{}, minScore);
}

bool OrqNoLeadMultiPersonTracker::UpdateHeadDetection(const cv::Mat& image, float minScore) {
    cv::Rect2d people;
    for (const ObjectDetection& person : view_.person_detections)
        people |= person.box;
    if (view_.DetectHeads(image, people, minScore)) return true;
    VEXA_LOG_E("OrqNoLeadMultiPersonTracker::UpdateHeadDetection: failed to detect head from image.");
    return false;
}

void OrqNoLeadMultiPersonTracker::UpdateVirtualHeadDetection(const cv::Mat& image) {
    // Cleared first, so that after a failure the tracks don't get the heads of the frame before
    // once more.
    view_.head_detections.clear();
    if (!UpdatePersonDetection(image, kMinPersonScore)) {
        VEXA_LOG_E(
            "OrqNoLeadMultiPersonTracker::UpdateVirtualHeadDetection update person detections failed.");
        return;
    }
    std::vector<VirtualHead> virtualHeads;
    for (const ObjectDetection& person : view_.person_detections) {
        const PersonPose pose(person);
        const auto head = EstimateHeadBox(pose);
        if (!head || !IsPersonPoseReliable(pose)) continue;
        // Both lists grow together: an estimated head's index is also its row in the costs and its
        // place among the detections.
        virtualHeads.push_back({*head, person.box});
        // The class is that of the head detector's own finds.
        view_.head_detections.push_back(
            {.class_id = 0, .label = label::kHead, .score = person.score, .box = *head});
    }

    const std::vector<cv::Rect2d> known = knownHeads();
    const std::vector<int> matches =
        pairHeads(costsOf(virtualHeads, known, [](const VirtualHead& made, const cv::Rect2d& head) {
            // A known head that hardly overlaps the estimate can still match by lying in the
            // person's box: wholly inside, with an IoU of 0.05, it costs 2.95, just below the
            // limit.
            return headCost(util::BoxIoU(made.head, head), util::BoxCoverRatio(head, made.person));
        }));
    for (std::size_t i = 0; i < matches.size(); ++i) {
        if (matches[i] < 0) continue;
        ObjectDetection& head = view_.head_detections[i];
        // Keeps the estimate's centre but takes the known head's size: 40 by 40 around (100, 100),
        // matched to 30 by 36, becomes 85 to 115 across and 82 to 118 down.
        head.box = boxAround(centreOf(head.box), known[matches[i]].size());
        head.attribute = label::kVirtual;
    }
}

/// Confirmed heads, and those that have been missed for a while. Confirmed ones that are missed come twice,
/// so that two people may be taken for them.
std::vector<cv::Rect2d> OrqNoLeadMultiPersonTracker::knownHeads() const {
    std::vector<cv::Rect2d> boxes;
    for (const HeadTrackSequence& head : heads_.GetAliveTracks())
        if (IsConfirmedHeadTrack(head)) boxes.push_back(head.box);
    // An unconfirmed head that was missed only once or twice is in neither group.
    for (const HeadTrackSequence& head : heads_.GetAliveTracks())
        if (head.lost_count >= kMissesUntilUnselected || (head.lost_count > 0 && IsConfirmedHeadTrack(head)))
            boxes.push_back(head.box);
    return boxes;
}

/// Lists a confirmed head that is missed twice: as if it were still there, and with what has become of it.
void OrqNoLeadMultiPersonTracker::UpdateTrackedBoxes() {
    view_.tracked_boxes.clear();
    // Only tracks that are still alive carry their count over, so those of ended ones vanish.
    std::map<int, int> hits = std::exchange(hits_, {});
    const auto countAndList = [&](const HeadTrackSequence& head, bool isSelected) {
        // Has to precede the check, which reads `hits_`. A new head that is found in each frame is
        // listed from its fifth on.
        hits_[head.id] = ++hits[head.id];
        if (!IsConfirmedHeadTrack(head)) return;
        TrackedBox box;
        box.smoothed_head_box = head.filtered_box;
        box.head_box = head.box;
        box.id = head.id;
        box.selected = isSelected;
        box.status = isSelected ? status::kOk : status::kTargetMissing;
        view_.tracked_boxes.push_back(box);
    };
    for (const HeadTrackSequence& head : heads_.GetAliveTracks())
        countAndList(head, true);
    // This second entry has the same id. At a lost count of 2 it is still selected; at 3 it
    // becomes `kTargetMissing`, while the first entry stays `kOk`.
    for (const HeadTrackSequence& head : heads_.GetAliveTracks())
        if (head.lost_count > 0) countAndList(head, head.lost_count < kMissesUntilUnselected);
}

bool OrqNoLeadMultiPersonTracker::IsConfirmedHeadTrack(const HeadTrackSequence& head) const {
    const auto hits = hits_.find(head.id);
    return hits != hits_.end() && hits->second >= kConfirmingHits;
}

}  // namespace vexa
