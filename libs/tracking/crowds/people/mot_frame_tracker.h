#pragma once

#include <vector>

#include "tracking/crowds/people/association.h"

namespace vexa::mot_frame {

/// Two tracks that turned out to be one person: what was `replaced_id` is `track_id` now.
struct MergedTrack {
    int track_id;
    int replaced_id;
};

/// Follows the people of a video, each in one of four lists by the state of his track. Who is lost for long
/// is kept until he comes back, the configuration's limit is reached or the owner removes him.
class MotFrameTracker {
public:
    /// Tracks keep the configuration under which they began.
    void SetConfig(const MotFrameConfig& config);

    /// Takes the people of the next frame. Frame numbers never go back.
    void Follow(int frame, const DetBatch& batch, cv::Size image);

    [[nodiscard]] const TrackList& GetActiveTracks() const { return active_; }
    [[nodiscard]] const TrackList& GetLostTracks() const { return lost_; }
    [[nodiscard]] const TrackList& GetLostLongTracks() const { return lostLong_; }
    /// Only `RemoveTrack` shortens this list.
    [[nodiscard]] const TrackList& GetRemovedTracks() const { return removed_; }
    /// Those of the active tracks that began in the latest frame.
    [[nodiscard]] const TrackList& GetNewTracks() const { return new_; }

    /// Joins each active track with the lost one that was the same person, if there is exactly one.
    std::vector<MergedTrack> MergeSameTrack();
    void RemoveTrack(int trackId);

private:
    void UpdateTrackLists(int frame, const TrackList& tracks, const std::vector<int>& personOf,
                          const std::vector<Sighting>& people);
    void StartNewTracks(int frame, const std::vector<int>& personOf, const std::vector<Sighting>& people,
                        cv::Size image);
    void RefreshFeatureBanks(TrackSeq& track, const Sighting& latest) const;
    TrackList& listOf(TrackState state);

    MotFrameConfig config_;
    TrackList active_;
    TrackList lost_;
    TrackList lostLong_;
    TrackList removed_;
    TrackList new_;
    int nextTrackId_ = 0;
    int frameCount_ = 0;
};

}  // namespace vexa::mot_frame
