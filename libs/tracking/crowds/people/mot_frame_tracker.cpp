/*
 * Carries each track from frame to frame by sorting it into the list of its state. `Follow`
 * gathers the tracks of three lists, lets `Associate` give them people, rebuilds the lists and
 * only then opens tracks for people who are left over. `personOf` links these steps: it runs
 * parallel to `tracks` and holds an index into `batch.people`, or `kNobody`. `MergeSameTrack`
 * isn't part of that path; the caller runs it between frames, on what the lists hold then.
 */
#include "tracking/crowds/people/mot_frame_tracker.h"

#include <algorithm>

#include "vision/common/log.h"

namespace vexa::mot_frame {
namespace {

void append(TrackList& list, const TrackList& more) {
    list.insert(list.end(), more.begin(), more.end());
}

void removeFrom(TrackList& list, int trackId) {
    std::erase_if(list, [&](const auto& track) { return track->TrackId() == trackId; });
}

/// Null unless exactly one of the lost tracks is the same person.
std::shared_ptr<TrackSeq> earlierPart(const TrackSeq& active, const TrackList& lost) {
    std::shared_ptr<TrackSeq> found;
    for (const auto& track : lost) {
        if (!active.ShouldMerge(*track)) continue;
        if (found) return nullptr;
        found = track;
    }
    return found;
}

}  // namespace

void MotFrameTracker::SetConfig(const MotFrameConfig& config) {
    config_ = config;
    // Both periods are divisors in `RefreshFeatureBanks`, so 0 must not get there. Anything below
    // 1 becomes 1, which stands for every frame.
    config_.person_gallery_period = std::max(config.person_gallery_period, 1);
    config_.face_gallery_period = std::max(config.face_gallery_period, 1);
}

void MotFrameTracker::Follow(int frame, const DetBatch& batch, cv::Size image) {
    TrackList tracks = active_;
    append(tracks, lost_);
    for (const auto& track : tracks)
        track->Predict(frame);
    append(tracks, lostLong_);  // These stay where they are: a guess would go on without end.
    const std::vector<int> personOf = Associate(frame, tracks, batch, config_);
    UpdateTrackLists(frame, tracks, personOf, batch.people);
    StartNewTracks(frame, personOf, batch.people, image);
    // Raised last, so that it is 0 during the whole first frame and both banks are offered looks
    // then, whatever the periods. It counts calls, not frame numbers.
    ++frameCount_;
}

std::vector<MergedTrack> MotFrameTracker::MergeSameTrack() {
    TrackList lost = lost_;
    append(lost, lostLong_);
    std::vector<MergedTrack> merged;
    for (const auto& track : active_) {
        const auto earlier = earlierPart(*track, lost);
        if (!earlier) continue;
        // Taken before `MergeWith`, which may lower the track's id. For an active 7 and a lost 3
        // this gives 3 and 7; afterwards both would say 3.
        const auto [lower, higher] = std::minmax({track->TrackId(), earlier->TrackId()});
        merged.push_back({.track_id = lower, .replaced_id = higher});
        track->MergeWith(*earlier);
        // The active track may bear this same id by now, so only the two lost lists are searched.
        // `RemoveTrack` would take the active one too.
        removeFrom(lost_, earlier->TrackId());
        removeFrom(lostLong_, earlier->TrackId());
    }
    return merged;
}

void MotFrameTracker::RemoveTrack(int trackId) {
    for (TrackList* list : {&active_, &lost_, &lostLong_, &removed_})
        removeFrom(*list, trackId);
}

void MotFrameTracker::UpdateTrackLists(int frame, const TrackList& tracks, const std::vector<int>& personOf,
                                       const std::vector<Sighting>& people) {
    active_.clear();
    lost_.clear();
    lostLong_.clear();
    for (std::size_t i = 0; i < tracks.size(); ++i) {
        TrackSeq& track = *tracks[i];
        if (personOf[i] == kNobody) {
            track.MarkMissed(frame);
        } else {
            // The update comes first, because the banks go by the frame number and the run of
            // isolated sightings that it sets.
            track.Update(frame, people[personOf[i]]);
            RefreshFeatureBanks(track, people[personOf[i]]);
        }
        if (config_.require_confirmed && !track.IsConfirmed(frame)) track.MarkRemoved();
        listOf(track.State()).push_back(tracks[i]);
    }
}

void MotFrameTracker::StartNewTracks(int frame, const std::vector<int>& personOf,
                                     const std::vector<Sighting>& people, cv::Size image) {
    // Cleared before the switch is read, or the list would keep older tracks once new ones are
    // switched off.
    new_.clear();
    if (!config_.start_new_tracks) return;
    for (int i = 0; i < std::ssize(people); ++i) {
        const Sighting& one = people[i];
        if (std::ranges::count(personOf, i) > 0 || one.person.score < config_.new_track_min_score ||
            one.status == CorrStatus::kOverlapped)
            continue;
        new_.push_back(std::make_shared<TrackSeq>(nextTrackId_, frame, one, image, config_));
        RefreshFeatureBanks(*new_.back(), one);
        VEXA_LOG_TRACE("MOTFrame: start new track: %d, cls id: %d", nextTrackId_, one.person.class_id);
        // Ids only rise, so the lower of two ids belongs to the track that began earlier.
        // `MergeWith` relies on this.
        ++nextTrackId_;
    }
    append(active_, new_);
}

void MotFrameTracker::RefreshFeatureBanks(TrackSeq& track, const Sighting& latest) const {
    if (frameCount_ % config_.person_gallery_period == 0) track.AddPersonFeature(latest);
    if (frameCount_ % config_.face_gallery_period == 0) track.UpdateFaceBank(latest);
}

TrackList& MotFrameTracker::listOf(TrackState state) {
    switch (state) {
        case TrackState::kActive:
            return active_;
        case TrackState::kLostShortTime:
            return lost_;
        case TrackState::kLostLongTime:
            return lostLong_;
        default:
            return removed_;
    }
}

}  // namespace vexa::mot_frame
