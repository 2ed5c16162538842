#include "tracking/controllers/uav/detection_history.h"

#include <algorithm>

#include "tracking/crowds/iou/iou_plus_tracker.h"
#include "tracking/geometry/box_measures.h"

namespace vexa {
namespace {

constexpr std::ptrdiff_t kMostInstructive = 10;
constexpr std::size_t kMostEntries = 1000;  // Of minutes without an instructive one.
constexpr double kNearIoU = 0.1;
constexpr double kSameIoU = 0.45f;

}  // namespace

void DetectionHistory::Add(int update, std::span<const ReIDCandidate> candidates) {
    ReIDHistoryEntry& entry = entries_.emplace_back(ReIDHistoryEntry{.update = update});
    for (const ReIDCandidate& one : candidates)
        entry.detections.push_back(one.detection);

    const auto reachesFarEnough = [this] {
        return std::count_if(entries_.begin() + 1, entries_.end(), [](const ReIDHistoryEntry& one) {
                   return one.wasInstructive;
               }) >= kMostInstructive;
    };
    while (entries_.size() > kMostEntries || reachesFarEnough())
        entries_.pop_front();
}

OverlapTracker::Tracks DetectionHistory::FollowAll() const {
    mot_impl::IouPlusTracker tracker{IouTrackerConfig()};
    for (const ReIDHistoryEntry& entry : entries_)
        tracker.Update(entry.detections, entry.update);
    OverlapTracker::Tracks tracks = tracker.ActiveTracks();
    tracks.insert(tracks.end(), tracker.LostTracks().begin(), tracker.LostTracks().end());
    return tracks;
}

std::optional<std::size_t> DetectionHistory::FindTarget(const OverlapTracker::Tracks& tracks) const {
    const std::vector<ObjectDetection>& candidates = entries_.back().detections;
    const auto isNear = [&](const auto& track) { return track->Distance(candidates.front()) < 1 - kNearIoU; };
    const auto cameNear = [this](const auto& track) { return cameNearTarget(*track); };
    if (std::ranges::count_if(tracks, isNear) != 1 || std::ranges::count_if(tracks, cameNear) != 1) return {};

    const TrackSequence& track = **std::ranges::find_if(tracks, isNear);
    const auto overlap = [&](const ObjectDetection& one) { return util::BoxIoU(one.box, track.LastBox()); };
    const auto best = std::ranges::max_element(candidates.begin() + 1, candidates.end(), {}, overlap);
    if (best == candidates.end() || overlap(*best) < kSameIoU) return {};
    return best - candidates.begin();
}

bool DetectionHistory::cameNearTarget(const TrackSequence& track) const {
    return std::ranges::any_of(track.history, [&](const TrackSequence::Place& place) {
        const auto entry = std::ranges::lower_bound(entries_, place.frame, {}, &ReIDHistoryEntry::update);
        return util::BoxIoU(place.box, entry->detections.front().box) > kNearIoU;
    });
}

}  // namespace vexa
