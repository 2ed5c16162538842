#pragma once

#include <string>
#include <utility>

#include "tracking/crowds/people/association.h"
#include "tracking/matching/assignment.h"

/// Tables on standard output for whoever tunes the association.
namespace vexa::mot_frame {

/// What speaks for each pair of a track and a person.
void debug_log_status(int frame, const TrackList& tracks, const DetBatch& batch, const LooksMap& looks);

/// The outcome of one stage. `personOf` also has the pairs of the stages before.
void PrintAssociationStep(const std::string& stage, int step, const TrackList& tracks,
                          const CostMatrix& costs, const TrackPersonPairs& pairs,
                          const std::vector<int>& personOf);

}  // namespace vexa::mot_frame
