/*
 * Finds ORB features in two pictures, pairs them by the Hamming distance of their descriptors, and
 * drops pairs that do not fit the rest. Extraction returns points in the wanted full size whatever
 * scale was searched, so the later steps can compare them directly. Both matchers take a limit
 * from the distances of the forward search and then share one check that a match also holds in the
 * other direction. The shift estimate chains extraction, matching and filtering, and gives up as
 * soon as a step leaves too little.
 */
#include "panorama/rotation/features.h"

#include <algorithm>

#include <opencv2/calib3d.hpp>
#include <opencv2/features2d.hpp>
#include <opencv2/imgproc.hpp>

namespace qorm::elasticflow {
namespace {

constexpr std::size_t kFewestFeatures = 10;
constexpr int kFewestMatchesOfShift = 7;
constexpr int kFewestInliersOfShift = 5;

cv::Mat grayAtScale(const cv::Mat& image, float scale) {
    // The result shares its pixels with the input here, so it may only be read.
    if (scale == 1 && image.channels() == 1) return image;
    cv::Mat gray;
    cv::resize(image, gray, {}, scale, scale, cv::INTER_LINEAR);
    // Colour is dropped after resizing, so fewer pixels are converted. Once this line has run,
    // gray has one channel and the next test fails.
    if (gray.channels() == 3) cv::cvtColor(gray, gray, cv::COLOR_BGR2GRAY);
    if (gray.channels() == 4) cv::cvtColor(gray, gray, cv::COLOR_BGRA2GRAY);
    return gray;
}

// Makes eight masks, each white in one cell of the grid. Start and size of a cell are rounded down
// separately, which keeps it inside the picture: of 1002 rows, the last cell starts at 751 and
// ends before 1001.
std::vector<cv::Mat> gridMasks(cv::Size size) {
    constexpr int kColumns = 2;
    constexpr int kRows = 4;
    std::vector<cv::Mat> masks;
    for (int row = 0; row < kRows; ++row) {
        for (int column = 0; column < kColumns; ++column) {
            const cv::Rect cell(size.width * column / kColumns, size.height * row / kRows,
                                size.width / kColumns, size.height / kRows);
            // emplace_back returns the stored mask, and the cell is a view of its pixels, so the
            // fill lands in the list.
            masks.emplace_back(cv::Mat::zeros(size, CV_8UC1))(cell) = 255;
        }
    }
    return masks;
}

/// One mask for each run of the detector.
std::vector<cv::Mat> masksOf(const FeatureSearch& search, cv::Size size) {
    if (search.grid) return gridMasks(size);
    // An empty mask still makes a list of one, so the detector runs once over the whole picture.
    if (search.mask.empty() || search.mask.size() == size) return {search.mask};
    cv::Mat resized;
    // The mask comes in the size of the unscaled picture. Nearest-neighbour sampling brings it to
    // the searched size without making values in between at its edges.
    cv::resize(search.mask, resized, size, 0, 0, cv::INTER_NEAREST);
    return {resized};
}

// Both thresholds lie below OpenCV's defaults of 31 and 20, so features nearer to the border and
// corners of weaker contrast are found too.
cv::Ptr<cv::ORB> detectorFor(const FeatureSearch& search) {
    const cv::Ptr<cv::ORB> detector = cv::ORB::create(search.maxFeatures);
    detector->setNLevels(search.levels);
    detector->setEdgeThreshold(11);
    detector->setFastThreshold(5);
    return detector;
}

// Takes the list by value because nth_element reorders it, and callers still need theirs in order.
// The index counts from 0 and must be less than the list's size.
template <class Number>
Number nthSmallest(std::vector<Number> values, std::size_t index) {
    const auto nth = values.begin() + static_cast<std::ptrdiff_t>(index);
    std::ranges::nth_element(values, nth);
    return *nth;
}

/// For each descriptor of `from`, its nearest ones in `to`, the best first.
using Neighbours = std::vector<std::vector<cv::DMatch>>;

// In each result queryIdx is a row of `from` and trainIdx a row of `to`. A list is shorter than
// `count` when `to` has fewer rows, so the matchers check the size of `b` before they read a first
// or second neighbour.
Neighbours nearest(const cv::Mat& from, const cv::Mat& to, int count) {
    Neighbours neighbours;
    cv::BFMatcher(cv::NORM_HAMMING).knnMatch(from, to, neighbours, count);
    return neighbours;
}

// The limit adapts to the pictures but does not fall below the base: with a base of 30, a distance
// of 42 at the rank gives 42, and one of 18 gives 30. `forward` must have more than `rank`
// entries, each with at least one neighbour.
float distanceLimit(const Neighbours& forward, std::size_t rank, int baseThreshold) {
    std::vector<float> distances;
    for (const auto& candidates : forward)
        distances.push_back(candidates.front().distance);
    return std::max(static_cast<float>(baseThreshold), nthSmallest(std::move(distances), rank));
}

// Keeps a forward match if it passes the distance and displacement limits and its partner's
// nearest descriptor in `a` is the feature it started from.
Correspondences mutualMatches(const Features& a, const Features& b, const Neighbours& forward,
                              float maxDistance, float maxDisplacement) {
    // The way back is searched only for those that pass every other test, which are few.
    std::vector<cv::DMatch> passed;
    cv::Mat theirPartners;
    for (const auto& candidates : forward) {
        const cv::DMatch& best = candidates.front();
        const cv::Point2f moved = b.points[best.trainIdx] - a.points[best.queryIdx];
        if (best.distance > maxDistance) continue;
        // Each axis is tested by itself: with a limit of 35, a move of (30, -40) is dropped
        // because of its 40.
        if (maxDisplacement != 0 && std::max(std::abs(moved.x), std::abs(moved.y)) > maxDisplacement)
            continue;
        // Match and descriptor row are added together, so row k of theirPartners belongs to
        // passed[k]. The reverse check relies on that.
        passed.push_back(best);
        theirPartners.push_back(b.descriptors.row(best.trainIdx));
    }
    const Neighbours reverse = nearest(theirPartners, a.descriptors, 1);
    Correspondences matches;
    for (std::size_t k = 0; k < passed.size(); ++k) {
        // The reverse search ran from `b` to `a`, so its trainIdx is an index into `a`, like the
        // queryIdx of the forward match.
        if (reverse[k].front().trainIdx == passed[k].queryIdx)
            matches.add(a.points[passed[k].queryIdx], b.points[passed[k].trainIdx]);
    }
    return matches;
}

/// The displacement in the middle when they are sorted by x; the mean of two if their number is even.
cv::Point2f middleDisplacement(const Correspondences& matches) {
    // The list must not be empty. Six entries average those at 2 and 3, while five take the one at
    // 2 twice. The y value comes along with the entries chosen by x and is not a median of its
    // own.
    std::vector<cv::Point2f> displacements(matches.a.size());
    std::ranges::transform(matches.b, matches.a, displacements.begin(), std::minus());
    std::ranges::sort(displacements, std::greater(), &cv::Point2f::x);
    const std::size_t count = displacements.size();
    return (displacements[(count - 1) / 2] + displacements[count / 2]) / 2;
}

// Returns position in B minus position in A, in pixels of the full-size pictures. Too few
// features, matches or inliers, or a shift beyond the limit, give nothing.
std::optional<cv::Point2f> estimateShift(const cv::Mat& imageA, const cv::Mat& imageB,
                                         const ShiftSearch& search) {
    // The number of features follows the scale: 100 at full size, 50 at a scale of 0.5.
    const FeatureSearch everywhere{.maxFeatures = static_cast<int>(search.scale * 100),
                                   .scale = static_cast<float>(search.scale)};
    const Features a = ExtractOrbFeatures(imageA, everywhere);
    const Features b = ExtractOrbFeatures(imageB, everywhere);
    if (std::min(a.points.size(), b.points.size()) < kFewestFeatures) return std::nullopt;

    const Correspondences matches = search.useRatioMatcher ? MatchKnnRatio(a, b) : MatchCrossCheck(a, b);
    if (matches.count() < kFewestMatchesOfShift) return std::nullopt;
    // The points are already back in full size, so the tolerance is too: 50 pixels for a picture
    // whose longer side is 1500.
    const int tolerance = std::max(imageA.cols, imageA.rows) / 30;
    // The seven matches required above also cover the four that a homography needs.
    const Correspondences inliers = search.useHomography
                                        ? filterByHomography(matches, 3)
                                        : FilterTranslationConsistent(matches, static_cast<float>(tolerance));
    if (inliers.count() < kFewestInliersOfShift) return std::nullopt;

    const cv::Point2f shift = middleDisplacement(inliers);
    // With a divisor of 2, a picture of 4000 x 3000 allows 2000 pixels across and 1500 down.
    const cv::Size2f limit = imageA.size() / search.divisor;
    if (std::abs(shift.x) > limit.width || std::abs(shift.y) > limit.height) return std::nullopt;
    return shift;
}

}  // namespace

// Runs one detector over each mask in turn and gathers the results in a single list, so with a
// grid the total can reach eight times maxFeatures.
Features ExtractOrbFeatures(const cv::Mat& image, const FeatureSearch& search) {
    const cv::Mat gray = grayAtScale(image, search.scale);
    const cv::Ptr<cv::ORB> detector = detectorFor(search);
    Features features;
    for (const cv::Mat& mask : masksOf(search, gray.size())) {
        std::vector<cv::KeyPoint> keyPoints;
        cv::Mat descriptors;
        detector->detectAndCompute(gray, mask, keyPoints, descriptors);
        // Rows and points are appended in the same order, which keeps row k the descriptor of
        // point k across several masks.
        features.descriptors.push_back(descriptors);
        // Undoes both scales before the offset is added: x = 100 found at scale 0.5 with an
        // imageScale of 0.25 becomes 100 / 0.5 / 0.25 = 800.
        for (const cv::KeyPoint& keyPoint : keyPoints)
            features.points.push_back(keyPoint.pt / search.scale / search.imageScale +
                                      cv::Point2f(search.offset));
    }
    return features;
}

// Takes the single nearest neighbour of each feature in `a`, sets the distance limit from the
// whole set, and leaves the rest to mutualMatches.
Correspondences MatchCrossCheck(const Features& a, const Features& b, const CrossCheck& check) {
    const std::size_t count = a.points.size();
    if (count < kFewestFeatures || b.points.empty()) return {};
    const Neighbours forward = nearest(a.descriptors, b.descriptors, 1);
    // The rank is an index from 0. With 30 features the first rule falls back to the last, 29;
    // with 640 the second takes index 10.
    const std::size_t rank =
        check.rank == DistanceRank::FiftyFirst ? std::min<std::size_t>(50, count - 1) : count / 64;
    return mutualMatches(a, b, forward, distanceLimit(forward, rank, check.baseThreshold),
                         check.maxDisplacement);
}

// Needs two features in `b`, because the ratio test reads a second neighbour.
Correspondences MatchKnnRatio(const Features& a, const Features& b, const RatioCheck& check) {
    if (a.points.size() < kFewestFeatures || b.points.size() < 2) return {};
    Neighbours forward = nearest(a.descriptors, b.descriptors, 2);
    // The median is taken before the ratio test erases entries. Afterwards it would describe only
    // the survivors, and there might be none to take it from.
    const float maxDistance = distanceLimit(forward, forward.size() / 2, CrossCheck().baseThreshold);
    // With a ratio of 0.3 and a second-best distance of 50, a best of 30 stays and one of 40 goes.
    // Two equal distances go as well, even when both are 0.
    std::erase_if(forward, [&](const auto& candidates) {
        return candidates[0].distance >= (1 - check.ratio) * candidates[1].distance;
    });
    return mutualMatches(a, b, forward, maxDistance, check.maxDisplacement);
}

// The displacement here is a minus b, the reverse of the shift's sign, which does not matter
// because values are only compared with their own median.
Correspondences FilterTranslationConsistent(const Correspondences& matches, float threshold) {
    const std::size_t count = matches.a.size();
    if (count < 3) return {};
    std::vector<float> dx;
    std::vector<float> dy;
    for (std::size_t k = 0; k < count; ++k) {
        dx.push_back(matches.a[k].x - matches.b[k].x);
        dy.push_back(matches.a[k].y - matches.b[k].y);
    }
    // For an even count this is the upper of the two middle values: index 2 of four.
    const cv::Point2f median(nthSmallest(dx, count / 2), nthSmallest(dy, count / 2));
    Correspondences kept;
    for (std::size_t k = 0; k < count; ++k) {
        if (std::abs(dx[k] - median.x) < threshold && std::abs(dy[k] - median.y) < threshold)
            kept.add(matches.a[k], matches.b[k]);
    }
    return kept;
}

// Uses RANSAC only to mark the pairs that agree; the homography itself is discarded.
Correspondences filterByHomography(const Correspondences& matches, double threshold) {
    constexpr int kIterations = 200;
    constexpr double kConfidence = 0.995;
    std::vector<std::uint8_t> isInlier;
    cv::findHomography(matches.a, matches.b, cv::RANSAC, threshold, isInlier, kIterations, kConfidence);
    Correspondences kept;
    // The loop follows the size of the mask, so an empty mask gives an empty result.
    for (std::size_t k = 0; k < isInlier.size(); ++k) {
        if (isInlier[k]) kept.add(matches.a[k], matches.b[k]);
    }
    return kept;
}

std::optional<cv::Point2f> EstimateShiftAndAlign(const cv::Mat& imageA, cv::Mat& imageB,
                                                 const ShiftSearch& search) {
    const std::optional<cv::Point2f> shift = estimateShift(imageA, imageB, search);
    if (!shift) return std::nullopt;
    cv::Mat aligned;
    // With WARP_INVERSE_MAP the matrix leads from an output pixel to its source. A spot at (100,
    // 50) in A and (130, 60) in B has the shift (30, 10), so output pixel (100, 50) is read from
    // (130, 60).
    cv::warpAffine(imageB, aligned, cv::Matx23f(1, 0, shift->x, 0, 1, shift->y), imageA.size(),
                   cv::INTER_LINEAR | cv::WARP_INVERSE_MAP);
    // This replaces the caller's header, not the pixels behind it, so another cv::Mat that shares
    // the old pixels keeps them unchanged.
    imageB = aligned;
    return shift;
}

}  // namespace qorm::elasticflow
