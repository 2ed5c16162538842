#pragma once

#include <memory>
#include <utility>
#include <vector>

#include "tracking/crowds/people/track_seq.h"

namespace vexa::mot_frame {

using TrackList = std::vector<std::shared_ptr<TrackSeq>>;

/// Indices in a list of tracks and in a list of people.
using TrackPersonPairs = std::vector<std::pair<int, int>>;
/// How much each track, and then each person, look alike.
using LooksMap = std::vector<std::vector<ReidStat>>;

inline constexpr int kNobody = -1;

/// Says who continues each track in this frame: the index of a person, or `kNobody`. First come people who
/// look like someone seen lately, then those who look like someone lost for long, and last those who are
/// where someone was.
[[nodiscard]] std::vector<int> Associate(int frame, const TrackList& tracks, const DetBatch& batch,
                                         const MotFrameConfig& config);

}  // namespace vexa::mot_frame
