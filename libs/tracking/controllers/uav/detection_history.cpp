/*
 * Keeps what was detected at each look around and links it to tracks, to find the target by its
 * way. `Add` stores an entry and trims old ones; `FollowAll` feeds the entries not yet followed to
 * the tracker. It has to run before `FindTarget`, which uses the tracks and the ids in `cameNear`.
 * The first candidate of every entry must be the tracked box.
 */
#include "tracking/controllers/uav/detection_history.h"

#include <algorithm>

#include "tracking/geometry/box_measures.h"

namespace vexa {
namespace {

constexpr std::ptrdiff_t kMostInstructive = 10;
// Of minutes without an instructive one. Up to twice as many are kept, since all ways have to be followed
// anew once some are forgotten.
constexpr std::size_t kReach = 1000;
constexpr double kNearIoU = 0.1;
constexpr double kSameIoU = 0.45f;

}  // namespace

void DetectionHistory::Add(int update, std::span<const ReIDCandidate> candidates) {
    ReIDHistoryEntry& entry = entries_.emplace_back(ReIDHistoryEntry{.update = update});
    for (const ReIDCandidate& one : candidates)
        entry.detections.push_back(one.detection);

    // The first entry is left out of the count, so trimming stops when it is itself the tenth
    // latest instructive one. The entry just added isn't marked yet and counts from the next `Add`
    // on.
    const auto reachesFarEnough = [this] {
        return std::count_if(entries_.begin() + 1, entries_.end(), [](const ReIDHistoryEntry& one) {
                   return one.wasInstructive;
               }) >= kMostInstructive;
    };
    // At 2001 entries 1001 go at once, so the ways are followed anew once in about a thousand
    // entries and not at each.
    if (entries_.size() > 2 * kReach) forgetFirst(entries_.size() - kReach);
    while (reachesFarEnough())
        forgetFirst(1);
}

void DetectionHistory::forgetFirst(std::size_t count) {
    entries_.erase(entries_.begin(), entries_.begin() + static_cast<std::ptrdiff_t>(count));
    // The tracks can't be freed of the forgotten entries, and `followed` counts from the front, so
    // both start again.
    ways_ = Ways();
}

OverlapTracker::Tracks DetectionHistory::FollowAll() {
    for (; ways_.followed < entries_.size(); ++ways_.followed)
        ways_.follow(entries_[ways_.followed]);
    OverlapTracker::Tracks tracks = ways_.tracker.ActiveTracks();
    tracks.insert(tracks.end(), ways_.tracker.LostTracks().begin(), ways_.tracker.LostTracks().end());
    return tracks;
}

void DetectionHistory::Ways::follow(const ReIDHistoryEntry& entry) {
    tracker.Update(entry.detections, entry.update);
    for (const auto& track : tracker.ActiveTracks())
        if (util::BoxIoU(track->LastBox(), entry.detections.front().box) > kNearIoU)
            cameNear.insert(track->id);
}

std::optional<std::size_t> DetectionHistory::FindTarget(const OverlapTracker::Tracks& tracks) const {
    const std::vector<ObjectDetection>& candidates = entries_.back().detections;
    const auto isNear = [&](const auto& track) { return track->Distance(candidates.front()) < 1 - kNearIoU; };
    const auto cameNear = [this](const auto& track) { return ways_.cameNear.contains(track->id); };
    // If a second track is near now or ever came near, the two could have changed places, and
    // there is no answer.
    if (std::ranges::count_if(tracks, isNear) != 1 || std::ranges::count_if(tracks, cameNear) != 1) return {};

    const TrackSequence& track = **std::ranges::find_if(tracks, isNear);
    const auto overlap = [&](const ObjectDetection& one) { return util::BoxIoU(one.box, track.LastBox()); };
    // The tracked box itself is skipped. If it is the only candidate, the range is empty and
    // `best` is the end.
    const auto best = std::ranges::max_element(candidates.begin() + 1, candidates.end(), {}, overlap);
    if (best == candidates.end() || overlap(*best) < kSameIoU) return {};
    return best - candidates.begin();
}

}  // namespace vexa
