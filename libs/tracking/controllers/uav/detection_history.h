#pragma once

#include <deque>
#include <optional>
#include <set>
#include <span>
#include <vector>

#include "tracking/controllers/galleries/reid_candidate.h"
#include "tracking/crowds/iou/iou_plus_tracker.h"

namespace vexa {

/// What a controller saw when it looked around.
struct ReIDHistoryEntry {
    int update;
    std::vector<ObjectDetection> detections;  ///< Of the candidates, so the first is the tracked box.
    bool wasInstructive = false;              ///< Whether it gave new samples of looks.
};

/// Tells by everybody's way through the latest entries who the target is, when looks don't.
class DetectionHistory {
public:
    void Clear() { *this = DetectionHistory(); }
    /// Forgets what lies before the tenth latest instructive entry, and more after minutes without any.
    void Add(int update, std::span<const ReIDCandidate> candidates);
    void MarkInstructive() { entries_.back().wasInstructive = true; }

    /// Everybody's way until now.
    [[nodiscard]] OverlapTracker::Tracks FollowAll();
    /// The candidate of the last entry who continues the only track that ever came near the tracked box.
    [[nodiscard]] std::optional<std::size_t> FindTarget(const OverlapTracker::Tracks& tracks) const;

private:
    /// The ways through the first `followed` entries.
    struct Ways {
        mot_impl::IouPlusTracker tracker{IouTrackerConfig()};
        std::size_t followed = 0;
        std::set<int> cameNear;  ///< The tracks that ever came near the tracked box.

        void follow(const ReIDHistoryEntry& entry);
    };
    void forgetFirst(std::size_t count);

    std::deque<ReIDHistoryEntry> entries_;
    Ways ways_;
};

}  // namespace vexa
