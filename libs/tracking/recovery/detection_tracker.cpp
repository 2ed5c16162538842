/*
 * Decides from one frame's detections whether another person hides the target. Confident
 * detections near the tracked box are split into the target and the others, and the others are
 * matched with the neighbours of the previous update to keep their ids. Occlusion is then judged
 * twice: by someone who was close before and a person who is gone now, and by the present overlap
 * with the target. The neighbours and their relations carry over between calls, so updates must
 * come in frame order.
 */
#include "tracking/recovery/detection_tracker.h"

#include <algorithm>

#include <opencv2/imgproc.hpp>

#include "tracking/common/debug_pictures.h"
#include "tracking/detection/detections.h"
#include "tracking/geometry/box_measures.h"
#include "tracking/geometry/boxes.h"
#include "tracking/matching/munkres.h"
#include "vision/common/log.h"
#include "vision/common/status.h"

namespace vexa {
namespace {

constexpr float kLeastScore = 0.5f;
constexpr double kSearchedSides = 3;  ///< Of the target.
constexpr double kSameTargetIoU = 0.1;
constexpr double kSameNeighbourIoU = 0.1;
constexpr double kLeastAreaRatio = 0.7;
constexpr double kIntersectionIoU = 0.2;
constexpr double kNearGap = 5;

/// The gap between two boxes along the axis where it is larger, and 0 if they overlap.
double gapBetween(const cv::Rect2d& a, const cv::Rect2d& b) {
    // The union's size less both sizes: spans of 0 to 10 and 13 to 20 give 20 - 10 - 7 = 3.
    // Overlapping spans come out negative, hence the 0.
    const cv::Size2d gap = (a | b).size() - a.size() - b.size();
    return std::max({gap.width, gap.height, 0.});
}

/// Takes the target out of the people. It is the one who overlaps the box best.
std::optional<cv::Rect2d> AssignSelf(const cv::Rect2d& box, std::vector<ObjectDetection>& people) {
    const BestOverlap best = findBestOverlap(people, box);
    // Without a good enough overlap the list stays whole, so whoever was nearest to the box is
    // treated as one of the others.
    if (best.iou <= kSameTargetIoU) return {};
    const auto target = people.begin() + static_cast<std::ptrdiff_t>(best.index);
    const cv::Rect2d targetBox = target->box;
    people.erase(target);
    return targetBox;
}

}  // namespace

int DetectionTracker::Update(const cv::Mat& image, const cv::Rect2d& box,
                             const std::vector<ObjectDetection>& detections, cv::Rect2d& targetBox) {
    // A target of 50 by 100 is searched for in 150 by 300 around its centre. A person who only
    // reaches into this area counts too.
    const cv::Rect2d area = clippedTo(boxAround(centreOf(box), box.size() * kSearchedSides), image.size());
    std::vector<ObjectDetection> people;
    std::ranges::copy_if(detections, std::back_inserter(people), [&](const ObjectDetection& one) {
        return one.score > kLeastScore && !(one.box & area).empty();
    });
    // Returning here leaves the neighbours as they were, so the next update still compares with
    // them.
    if (people.empty()) {
        VEXA_LOG_TRACE("no detections in search area.");
        return status::kNobodyAround;
    }
    // The target has to leave the list first, or it would become its own neighbour and seem to
    // overlap itself.
    const std::optional<cv::Rect2d> target = AssignSelf(box, people);
    const int result = UpdateTracks(target, people);
    if (show_debug) show(image, area, target, detections);
    // With these two results `target` holds a box, because `UpdateTracks` returns other ones
    // without it.
    if (result == status::kOk || result == status::kPersonNear) targetBox = *target;
    return result;
}

int DetectionTracker::UpdateTracks(const std::optional<cv::Rect2d>& target,
                                   const std::vector<ObjectDetection>& others) {
    std::vector<Neighbour> current = AssociateTracks(others);
    const auto isThere = [&](const Neighbour& neighbour) {
        return std::ranges::find(current, neighbour.id, &Neighbour::id) != current.end();
    };
    // The relations tested here are those of the previous update. If someone was near or
    // intersecting then, and now either that person or the target has no detection, one is taken
    // to hide the other.
    const bool isHidden = std::ranges::any_of(neighbours_, [&](const Neighbour& neighbour) {
        return neighbour.mayHideTarget() && !(target && isThere(neighbour));
    });
    if (isHidden || !target) {
        if (isHidden)
            VEXA_LOG_TRACE(target
                               ? "check track not updated, check to occlution."
                               : "selt track not updated, exits near||intersected track, check occlution.");
        // Forgetting everyone makes all people new in the next update, so an old relation can't
        // report the same occlusion again.
        neighbours_.clear();
        return isHidden ? status::kPersonOcclusion : status::kTargetNotFound;
    }
    neighbours_ = std::move(current);
    auto closest = Relation::None;
    for (Neighbour& neighbour : neighbours_) {
        neighbour.relation = relate(neighbour, *target);
        // Relies on the order of the enumerators, from `None` up to `Intersected`.
        closest = std::max(closest, neighbour.relation);
    }
    if (closest == Relation::Intersected) return status::kPersonOcclusion;
    return closest == Relation::Near ? status::kPersonNear : status::kOk;
}

std::vector<DetectionTracker::Neighbour> DetectionTracker::AssociateTracks(
    const std::vector<ObjectDetection>& people) {
    // One row for each old neighbour and one column for each person; a cost of 0 means equal boxes
    // and 1 means no overlap.
    CostMatrix costs;
    for (const Neighbour& neighbour : neighbours_) {
        costs.emplace_back();
        for (const ObjectDetection& person : people)
            costs.back().push_back(static_cast<float>(1 - util::BoxIoU(neighbour.box, person.box)));
    }
    const std::vector<int> assignment = Munkres::Solve(costs);

    std::vector<Neighbour> current;
    for (std::size_t person = 0; person < people.size(); ++person) {
        const cv::Rect2d& box = people[person].box;
        // The assignment leads from neighbour to person, so this searches it backwards. A person
        // whom nobody got yields an index past the end, which the next test catches.
        const std::size_t track =
            std::ranges::find(assignment, static_cast<int>(person)) - assignment.begin();
        // The solver lowers the total cost and may pair boxes that hardly meet. At an IoU of 0.05
        // the person therefore gets a new id.
        const bool isKnown =
            track < neighbours_.size() && util::BoxIoU(neighbours_[track].box, box) >= kSameNeighbourIoU;
        current.push_back({.id = isKnown ? neighbours_[track].id : ++lastId_, .box = box, .isNew = !isKnown});
    }
    return current;
}

DetectionTracker::Relation DetectionTracker::relate(const Neighbour& neighbour, const cv::Rect2d& target) {
    // A neighbour of 6000 square pixels beside a target of 10000 has a ratio of 0.6 and is left
    // out, however much they overlap.
    if (neighbour.box.area() / target.area() <= kLeastAreaRatio) return Relation::None;  // Too far behind it.
    const double iou = util::BoxIoU(neighbour.box, target);
    const double gap = gapBetween(neighbour.box, target);
    VEXA_LOG_TRACE("track: %d, iou: %f, distance: %f.", neighbour.id, iou, gap);
    // Someone who overlaps at first sight is passed over for one update. If matched again in the
    // next, the neighbour is no longer new and counts as intersecting.
    if (iou >= kIntersectionIoU && neighbour.isNew) {
        VEXA_LOG_TRACE("new track: %d Intersected, we ignore it.", neighbour.id);
        return Relation::None;
    }
    if (iou >= kIntersectionIoU) return Relation::Intersected;
    // A slight overlap, below the IoU limit, has a gap of 0 and so is near.
    return gap <= kNearGap ? Relation::Near : Relation::Far;
}

void DetectionTracker::show(const cv::Mat& image, const cv::Rect2d& area,
                            const std::optional<cv::Rect2d>& target,
                            const std::vector<ObjectDetection>& detections) const {
    // Drawn on copies, so the caller's image stays unmarked.
    cv::Mat tracks = image.clone();
    cv::rectangle(tracks, cv::Rect(area), {255, 0, 0}, 2);
    for (const Neighbour& neighbour : neighbours_) {
        const cv::Rect box = truncated(neighbour.box);
        cv::rectangle(tracks, box, {0, 255, 0});
        cv::putText(tracks, std::to_string(neighbour.id), box.tl() + cv::Point(0, 20),
                    cv::FONT_HERSHEY_SIMPLEX, 0.5, {255, 255, 0});
    }
    if (target) cv::rectangle(tracks, cv::Rect(*target), {0, 0, 255});
    debug::show("mot", tracks);

    cv::Mat found = image.clone();
    for (const ObjectDetection& one : detections)
        cv::rectangle(found, cv::Rect(one.box), {0, 255, 255});
    debug::show("detect", found);
}

}  // namespace vexa
