#pragma once

#include "panorama/geometry/capture_layout.h"
#include "panorama/rotation/features.h"

namespace qorm::elasticflow {

/// How the overlap of two tiles is searched, and how many matches make it count.
struct MatchRules {
    FeatureSearch search;
    CrossCheck crossCheck;
    bool masksOverlap = false;  ///< Searches only where the rotations so far let the other tile be expected.
    int minMatches = 15;        ///< Of features in each tile, and of matches before they are filtered.
    int minInliers = 15;        ///< Of matches after that.
    bool keepsPrior = false;    ///< A pair with too few is held as it is, for nothing else ties its tiles.
};

[[nodiscard]] MatchRules matchRulesOf(const CaptureLayout& layout, int tileA, int tileB);

}  // namespace qorm::elasticflow
