/*
 * Picks search settings and minimum counts for a pair of tiles from the layout and, in full
 * spheres, from how many of the two lie on the middle ring. Later rules overwrite earlier ones, so
 * their order counts.
 */
#include "panorama/rotation/match_rules.h"

#include "panorama/rotation/pair_layout.h"

namespace qorm::elasticflow {
namespace {

constexpr int kZenithTileOf25 = 24;

MatchRules rulesOfSphere(const CaptureLayout& layout, int tileA, int tileB) {
    const cv::Range ring = middleRing(layout.num_images_);
    const auto isOnRing = [&](int tile) { return tile >= ring.start && tile < ring.end; };
    // The two truth values add up to 0, 1 or 2. On the sphere of 25, tiles 7 and 8 give 2, and 0
    // and 14 give 1.
    const int tilesOnRing = isOnRing(tileA) + isOnRing(tileB);

    MatchRules rules{.search = {.maxFeatures = 5000}, .minMatches = 25, .minInliers = 25};
    if (tilesOnRing == 2) rules.minInliers = 15;
    if (layout.layout_code_ == CaptureLayout::kSphereOf25) {
        if (tilesOnRing == 1) rules.minInliers = 20;
        // In the pair table of this layout, two tiles off the middle ring are neighbours within
        // one outer ring, unless one of them is 24, which is paired with 17 to 23.
        const bool withinOuterRing = tilesOnRing == 0 && tileA != kZenithTileOf25 && tileB != kZenithTileOf25;
        if (withinOuterRing) rules.crossCheck.baseThreshold = 20;
        if (withinOuterRing || tilesOnRing == 1) rules.search.levels = 3;
    }
    if (layout.layout_code_ != CaptureLayout::kSphereOf18)
        rules.crossCheck.rank = DistanceRank::BestSixtyFourth;
    rules.masksOverlap = layout.layout_code_ == CaptureLayout::kSphereOf18TwoRings ||
                         layout.layout_code_ == CaptureLayout::kSphereOf25;
    return rules;
}

}  // namespace

MatchRules matchRulesOf(const CaptureLayout& layout, int tileA, int tileB) {
    if (layout.isFullSphere()) return rulesOfSphere(layout, tileA, tileB);
    if (layout.num_images_ == 9)
        return {.masksOverlap = layout.layout_code_ == CaptureLayout::kGridByHomography};
    return {.search = {.grid = true}, .minMatches = 12, .minInliers = 12, .keepsPrior = true};
}

}  // namespace qorm::elasticflow
