/*
 * Estimates tile rotations from image features: it searches the overlaps of paired tiles, matches
 * and filters what it finds, and passes the surviving correspondences to the bundle adjustment.
 * CalcRotation does this for a whole capture at once, while Feed4CalcRotation does it tile by tile
 * and solves after the last. Both run SetParams first, which builds active_layout_; searchTile
 * then fills in the features of each pair, addMatches turns them into pair_matches_, and CalcRs
 * solves and optionally levels. Image scale, overlap ratio and focal groups should therefore be
 * set before the first tile arrives.
 */
#include "panorama/rotation/rs_estimator.h"

#include <algorithm>

#include <opencv2/imgproc.hpp>
#include <tbb/parallel_for_each.h>

#include "foundation/log.h"
#include "foundation/stopwatch.h"
#include "panorama/rotation/match_rules.h"

namespace qorm::elasticflow {
namespace {

/// The tile that keeps its rotation. A full sphere has none.
std::optional<int> referenceTile(const CaptureLayout& layout) {
    return layout.isFullSphere() ? std::nullopt : std::optional(layout.num_images_ / 2);
}

/// The directions of a whole ring cancel out, so levelling leaves this tile out. It ends up at the back.
int rearTile(const CaptureLayout& layout) {
    if (layout.layout_code_ == CaptureLayout::kSphereOf18TwoRings) return 6;
    return layout.layout_code_ == CaptureLayout::kSphereOf26 ? 8 : 10;
}

// Multiplies from the left, which turns the world and leaves the rotations between tiles as they
// were.
void turnAll(Rotations& rotations, const cv::Matx33f& turn) {
    for (cv::Matx33f& rotation : rotations)
        rotation = turn * rotation;
}

/// Takes the pixels of one tile to those of another.
cv::Matx33d homography(const cv::Matx33d& camera, const cv::Matx33d& from, const cv::Matx33d& to) {
    // Assumes one camera for both tiles. The pixel becomes a ray, passes through the world and is
    // projected again.
    return camera * to.t() * from * camera.inv();
}

bool liesIn(cv::Rect region, const cv::Mat& image) {
    return region.br().x <= image.cols && region.br().y <= image.rows;
}

/// One search of a part of a tile, and the pairs that wait for its result.
struct RegionSearch {
    // The result pointers lead into active_layout_, which must not be resized while searches are
    // pending.
    cv::Rect region;
    FeatureSearch search;
    std::vector<Features*> results;
};

void addSearch(std::vector<RegionSearch>& searches, cv::Rect region, const FeatureSearch& search,
               Features& result) {
    // Pairs that need the same region at the same levels share one search. A search with a mask
    // gets an entry of its own, since its mask is made for one particular pair.
    const auto same = std::ranges::find_if(searches, [&](const RegionSearch& other) {
        return search.mask.empty() && other.region == region && other.search.levels == search.levels;
    });
    if (same == searches.end()) {
        searches.push_back({region, search, {&result}});
    } else {
        same->results.push_back(&result);
    }
}

}  // namespace

/// In milliseconds.
struct RsEstimator::Times {
    double matching = 0;
    double filtering = 0;
};

RsEstimator::RsEstimator(const CaptureLayout& layout, float focal, cv::Point2f principalPoint,
                         const Settings& settings)
    : layout_(layout),
      settings_(settings),
      intrinsics_{.focals = {focal}, .cx = principalPoint.x, .cy = principalPoint.y} {}

// The scale is a divisor in many places here, so it must stay above zero.
void RsEstimator::SetImageScale(float scale) {
    img_scale_ = std::clamp(scale, 0.01f, 1.0f);
}

void RsEstimator::SetFocalGroups(int count) {
    const float first = intrinsics_.focals.front();
    intrinsics_.focals.assign(std::clamp(count, 1, 3), first);
}

// A wrong count of images or rotations, or a capture without a pair layout, leaves the rotations
// unchanged. A tile that is too small clears them.
void RsEstimator::CalcRotation(std::span<const cv::Mat> images, Rotations& rotations) {
    if (std::ssize(images) != layout_.num_images_ || std::ssize(rotations) != layout_.num_images_) {
        LOG_I() << "Need " << layout_.num_images_ << " images and rots, but get " << images.size() << " and "
                << rotations.size() << ", rots not changed";
        return;
    }
    if (!SetParams(images.empty() ? cv::Size() : images.front().size())) return;

    const Stopwatch watch;
    for (int tile = 0; tile < layout_.num_images_; ++tile) {
        if (!fitsItsPairs(tile, images[tile])) return rotations.clear();
        searchTile(tile, images[tile], rotations);
    }
    const double extraction = watch.milliseconds();
    Times times;
    // Matching waits until all tiles are searched, because a pair needs the features of both its
    // sides.
    for (const Pair& pair : active_layout_)
        addMatches(pair, rotations, times);
    LOG_I() << "qorm::elasticflow::RsEstimator::CalcRotation ExtraORB: " << extraction
            << ", match:" << times.matching << ", t_cons:" << times.filtering;
    CalcRs(rotations);
}

// The count of tiles so far is the number of the incoming one. If SetParams fails the count stays
// 0, and the next image is again taken as tile 0.
void RsEstimator::Feed4CalcRotation(const cv::Mat& image, Rotations& rotations) {
    const int tile = imgs_count_;
    if (tile == 0 && !SetParams(image.size())) return;
    // Cleared rotations no longer have the expected size, so after a tile that was too small this
    // check turns away the later ones.
    if (hasAllTiles() || std::ssize(rotations) != layout_.num_images_) return;
    if (!fitsItsPairs(tile, image)) return rotations.clear();

    searchTile(tile, image, rotations);
    Times unused;
    for (const Pair& pair : active_layout_) {
        const bool isComplete = !pair.featuresOfA.points.empty() && !pair.featuresOfB.points.empty();
        // A pair is ready when the later of its two tiles arrives. Testing for that tile makes
        // sure that it is matched once and not again with each tile that follows.
        if (std::max(pair.a, pair.b) == tile && isComplete) addMatches(pair, rotations, unused);
    }
    if (++imgs_count_ < layout_.num_images_) return;
    const Stopwatch watch;
    CalcRs(rotations);
    LOG_I() << "Feed4CalcRotation: after imgs_count_ == num_images_, time passd:" << watch.milliseconds();
}

bool RsEstimator::SetParams(cv::Size size) {
    const PairLayout layout = pairLayoutOf(layout_, overlapRatio_);
    if (layout.empty()) {
        LOG_I() << "No match info of " << layout_.num_images_ << " images, rots not changed";
        return false;
    }
    imageSize_ = size;
    // Starts each pair with empty features; searchTile fills them in.
    active_layout_.clear();
    for (const PixelPair& pair : MakeFlowPointSet(size, layout))
        active_layout_.push_back({pair});
    return true;
}

// Must pass before searchTile, because cutting a region that reaches beyond the image makes OpenCV
// throw. A tile that belongs to no pair passes.
bool RsEstimator::fitsItsPairs(int tile, const cv::Mat& image) const {
    const bool fits = std::ranges::all_of(active_layout_, [&](const Pair& pair) {
        return (pair.a != tile || liesIn(pair.inA, image)) && (pair.b != tile || liesIn(pair.inB, image));
    });
    if (!fits) LOG_I() << "Image size error!";
    return fits;
}

void RsEstimator::searchTile(int tile, const cv::Mat& image, const Rotations& rotations) {
    std::vector<RegionSearch> searches;
    for (Pair& pair : active_layout_) {
        if (pair.a != tile && pair.b != tile) continue;
        const bool isA = pair.a == tile;
        const cv::Rect region = isA ? pair.inA : pair.inB;
        const MatchRules rules = matchRulesOf(layout_, pair.a, pair.b);
        FeatureSearch search = rules.search;
        // Tiles handed over at full size are searched at a fifth; those already reduced are
        // searched as they are.
        search.scale = img_scale_ == 1 ? 0.2f : 1;
        search.imageScale = img_scale_;
        // Gives the region's corner in reference pixels: x = 100 at an image scale of 0.25 becomes
        // 400.
        search.offset = {static_cast<int>(static_cast<float>(region.x) / img_scale_),
                         static_cast<int>(static_cast<float>(region.y) / img_scale_)};
        // Relies on the rotations as they stand before the solve. The mask covers the whole tile,
        // so it is cut to the region to match the image part.
        if (rules.masksOverlap)
            search.mask = PredictOverlapMask(rotations[tile], rotations[isA ? pair.b : pair.a])(region);
        addSearch(searches, region, search, isA ? pair.featuresOfA : pair.featuresOfB);
    }
    // The searches can run in parallel because each side of a pair waits for just one of them, so
    // no two write to the same features.
    tbb::parallel_for_each(searches, [&](const RegionSearch& one) {
        const Features features = ExtractOrbFeatures(image(one.region), one.search);
        for (Features* result : one.results)
            *result = features;
    });
}

// Warps a picture of ones from the other tile into this one, at a sixteenth of the size, to see
// where the two should overlap. A tile with a side under 16 pixels leaves nothing to warp and gets
// an all-zero mask.
cv::Mat RsEstimator::PredictOverlapMask(const cv::Matx33f& ofTile, const cv::Matx33f& ofOther) const {
    const cv::Size small = imageSize_ / 16;
    if (small.empty()) return cv::Mat::zeros(imageSize_, CV_8UC1);
    // Brings the focal length from reference pixels to the small picture. With a longer side of
    // 1600 at scale 0.25 the reference side is 6400 and the small one 100, so a focal length of
    // 3200 becomes 50.
    const float referenceSide =
        std::trunc(static_cast<float>(std::max(imageSize_.width, imageSize_.height)) / img_scale_);
    const float focal =
        intrinsics_.focals.front() * static_cast<float>(std::max(small.width, small.height)) / referenceSide;
    const cv::Size2f center = small / 2;
    const Intrinsics camera{.focals = {focal}, .cx = center.width, .cy = center.height};

    cv::Mat mask;
    cv::warpPerspective(cv::Mat::ones(small, CV_8UC1), mask, homography(camera.matrix(), ofOther, ofTile),
                        small);
    // Widens the overlap by 3 small pixels, about 48 of the tile's, which leaves room for errors
    // in the rotations.
    cv::dilate(mask, mask, cv::Mat::ones(7, 7, CV_8UC1));
    cv::resize(mask, mask, imageSize_);
    return mask * 255;
}

// A pair with too few inliers gets made-up points if its rules keep the prior, and otherwise
// contributes nothing to the solve.
void RsEstimator::addMatches(const Pair& pair, const Rotations& rotations, Times& times) {
    const MatchRules rules = matchRulesOf(layout_, pair.a, pair.b);
    Correspondences inliers = inliersOf(pair, rules, times);
    if (inliers.count() >= rules.minInliers) {
        pair_matches_.push_back({pair.a, pair.b, std::move(inliers)});
    } else if (rules.keepsPrior) {
        AddPriorMatches(pair, rotations);
    }
}

Correspondences RsEstimator::inliersOf(const Pair& pair, const MatchRules& rules, Times& times) const {
    if (std::min(std::ssize(pair.featuresOfA.points), std::ssize(pair.featuresOfB.points)) < rules.minMatches)
        return {};

    const Stopwatch matching;
    const Correspondences matches = MatchCrossCheck(pair.featuresOfA, pair.featuresOfB, rules.crossCheck);
    times.matching += matching.milliseconds();
    if (matches.count() < rules.minMatches) return {};

    const Stopwatch filtering;
    // A thirtieth of the tile's longer side, in reference pixels: 1600 at scale 0.25 gives about
    // 213. The homography filter gets a quarter of that, about 53.
    const float tolerance =
        static_cast<float>(std::max(imageSize_.width, imageSize_.height)) / img_scale_ / 30;
    Correspondences inliers = settings_.useHomography ? filterByHomography(matches, 0.25 * tolerance)
                                                      : FilterTranslationConsistent(matches, tolerance);
    times.filtering += filtering.milliseconds();
    return inliers;
}

// Lays 3 by 4 points over the middle of the overlap in tile a and projects them into b with the
// current cameras. Their residuals thus start at zero and grow as the solve moves the tiles apart
// from the prior.
void RsEstimator::AddPriorMatches(const Pair& pair, const Rotations& rotations) {
    const cv::Rect2f region = pair.inA;
    Correspondences points;
    for (const float x : {0.375f, 0.5f, 0.625f}) {
        for (const float y : {0.33f, 0.44f, 0.55f, 0.66f})
            points.a.push_back((region.tl() + cv::Point2f(region.width * x, region.height * y)) / img_scale_);
    }
    cv::perspectiveTransform(points.a, points.b,
                             homography(intrinsics_.matrix(), rotations[pair.a], rotations[pair.b]));
    pair_matches_.push_back({pair.a, pair.b, std::move(points)});
}

void RsEstimator::CalcRs(Rotations& rotations) {
    if (pair_matches_.empty()) {
        LOG_I() << "No match points of images, rots not changed";
        return;
    }
    const FreeParameters free{.heldTile = referenceTile(layout_), .focals = settings_.refineFocal};
    // Starts at 1.39 times the shorter side in reference pixels and shrinks tenfold per pass. For
    // 1200 at scale 0.25 that is 6672, then 667.2, so early passes bear large errors and later
    // ones damp outliers harder.
    double robustThreshold =
        1.39 * (static_cast<float>(std::min(imageSize_.width, imageSize_.height)) / img_scale_);
    for (int pass = 0; pass < settings_.solvePasses; ++pass) {
        // A failed pass changes nothing, so the result of the last good pass remains and is still
        // levelled below.
        if (!RefineCameras(pair_matches_, free, robustThreshold, rotations, intrinsics_)) break;
        robustThreshold /= 10;
    }
    if (settings_.straighten) straighten(rotations);
}

void RsEstimator::straighten(Rotations& rotations) const {
    if (const cv::Range ring = middleRing(layout_.num_images_); !ring.empty()) {
        // Levels by the middle ring alone, but turns the whole sphere. Tile numbers count from the
        // capture's start, hence the subtraction of the ring's start.
        Rotations horizon(rotations.begin() + ring.start, rotations.begin() + ring.end);
        horizon.erase(horizon.begin() + (rearTile(layout_) - ring.start));
        turnAll(rotations, StraightenRotations(horizon));
    } else if (layout_.num_images_ == 5) {
        turnAll(rotations, StraightenRotations(rotations));
    } else if (layout_.num_images_ == 7) {
        // Levelling them first would change nothing: all end relative to the middle tile.
        turnAll(rotations, rotations[*referenceTile(layout_)].t());
    }
}

}  // namespace qorm::elasticflow
