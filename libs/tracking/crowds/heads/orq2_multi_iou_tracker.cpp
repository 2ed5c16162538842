/*
 * Follows heads or people by the overlap or distance of their boxes. `Update` marks which
 * detections stand alone, then hands them to `follow` of the base class, which calls back `costOf`
 * to extend tracks, and `stepBetween` and `makeTrack` to begin new ones. No miss is forgiven, so
 * every track on show was detected in the latest frame.
 */
#include "tracking/crowds/heads/orq2_multi_iou_tracker.h"

#include <limits>

#include "tracking/geometry/box_measures.h"

namespace vexa::head_tracker {
namespace {

// A chain goes on only where the vertical IoU is at least 0.7, while a track with the default
// settings only needs more than 0.3.
constexpr double kLongestStep = 0.3;

bool isAlone(const std::vector<ObjectDetection>& detections, std::size_t index,
             const MultiIouTrackerConfig& config) {
    double covered = 0;
    for (const ObjectDetection& other : detections) {
        // Compared by address, so a second detection with the very same box still counts as
        // another.
        if (&other == &detections[index]) continue;
        if (util::BoxIoU(detections[index].box, other.box) >= config.crowd_iou_threshold) return false;
        covered += util::BoxCoverRatio(detections[index].box, other.box);
    }
    // The shares add up even where the others overlap: two that cover 0.2 each give 0.4, which is
    // not alone at a limit of 0.3.
    return covered < config.crowd_cover_threshold;
}

}  // namespace

void PersonTrackSequence::Update(const CrowdDetection& detection) {
    class_id = detection.class_id;
    box = detection.box;
    lost_count = 0;
    ++frames_;
    // One crowded frame sets the count back to 0, so `IsOccluded(3)` then holds for at least the
    // next two frames.
    framesAlone_ = detection.is_alone ? framesAlone_ + 1 : 0;
}

Orq2MultiIouTracker::Orq2MultiIouTracker(const MultiIouTrackerConfig& config)
    : ChainTracker({.highest_cost = 1 - config.match_threshold,
                    .max_lost = 0,
                    .history_depth = config.history_depth,
                    .longest_step = kLongestStep,
                    .min_start_score = config.min_start_score}),
      config_(config) {
    VEXA_LOG_I("Amba Sort Tracker module created.");
}

void Orq2MultiIouTracker::Update(const std::vector<ObjectDetection>& detections, int frame) {
    std::vector<CrowdDetection> crowd;
    for (std::size_t i = 0; i < detections.size(); ++i)
        crowd.push_back({detections[i], isAlone(detections, i, config_)});
    follow(crowd, frame);
}

const PersonTrackSequence* Orq2MultiIouTracker::FindTrack(int id) const {
    const auto found = std::ranges::find(tracks_, id, &PersonTrackSequence::id);
    return found == tracks_.end() ? nullptr : &*found;
}

double Orq2MultiIouTracker::costOf(const PersonTrackSequence& track, const CrowdDetection& detection) const {
    // Infinity is never below `highest_cost`, so `match` drops such a pair even if the assignment
    // picked it.
    if (detection.class_id != track.class_id) return std::numeric_limits<double>::infinity();
    switch (config_.cost_kind) {
        case MultiIouTrackerConfig::Cost::CenterDistance:
            return util::BoxRelativeDistance(track.box, detection.box);
        case MultiIouTrackerConfig::Cost::Iou:
            return 1 - util::BoxIoU(track.box, detection.box);
        case MultiIouTrackerConfig::Cost::VerticalIou:
            return 1 - util::BoxVerticalIoU(track.box, detection.box);
    }
    return std::numeric_limits<double>::infinity();
}

double Orq2MultiIouTracker::stepBetween(const CrowdDetection& a, const CrowdDetection& b) const {
    return 1 - util::BoxVerticalIoU(a.box, b.box);
}

PersonTrackSequence Orq2MultiIouTracker::makeTrack(int id, const CrowdDetection& first) const {
    return {id, first};
}

}  // namespace vexa::head_tracker
