/*
 * Sorts detected tags by the board corner they point at, then settles on one tag per corner.
 * FindFourCorners drops tags with an implausible outline and fills four candidate lists. When no
 * list is empty it tries the combinations and takes the one whose edges line up best with the
 * board they span; otherwise it goes by nearness to the image's corners. EstimateAspectRatio takes
 * a complete set of four and compares tag edges after mapping the board to a square. Index k means
 * the same corner throughout, so the order of corners must not change in one place alone.
 */
#include "effects/whiteboard/corner_tags.h"

#include <algorithm>
#include <cmath>
#include <numbers>
#include <numeric>

#include <opencv2/imgproc.hpp>

namespace vexa {
namespace {

using Candidates = std::array<std::vector<TagDetection>, 4>;

cv::Point2d boardCornerOf(const TagDetection& tag) {
    return tag.p[2];
}

/// The corner of the board at which a tag points.
std::optional<std::size_t> cornerOf(const TagDetection& tag) {
    constexpr double kEighth = std::numbers::pi / 4;
    // A tag that points between two corners goes to the one that comes first here.
    constexpr std::pair<std::size_t, double> kDirections[] = {
        {2, kEighth}, {1, 3 * kEighth}, {0, -3 * kEighth}, {3, -kEighth}};
    // The image's y axis points down, so a diagonal of (10, 10) has a direction of +45 degrees and
    // means bottom right, index 2; (-10, 10) has 135 degrees and means bottom left, index 1.
    const cv::Point2f diagonal = tag.p[2] - tag.p[0];
    const float direction = std::atan2(diagonal.y, diagonal.x);
    for (const auto& [corner, wanted] : kDirections) {
        if (std::abs(direction - wanted) < static_cast<float>(kEighth)) return corner;
    }
    return std::nullopt;
}

CornerTags nearestToImageCorners(const Candidates& candidates, cv::Size image) {
    const double right = image.width - 1;
    const double bottom = image.height - 1;
    const std::array<cv::Point2d, 4> imageCorners{{{0, 0}, {0, bottom}, {right, bottom}, {right, 0}}};
    CornerTags nearest;
    for (std::size_t k = 0; k < candidates.size(); ++k) {
        if (candidates[k].empty()) continue;
        // The angle error stays 0 here, because with a corner missing there is no full outline to
        // measure against.
        nearest.tags[k] = std::ranges::min(candidates[k], {}, [&](const TagDetection& tag) {
            return cv::norm(boardCornerOf(tag) - imageCorners[k]);
        });
    }
    return nearest;
}

CornerTags bestAligned(const Candidates& candidates) {
    CornerTags best;
    // Eight angles of at most 180 degrees add up to 1440 at most, so the first measurable
    // combination beats this start value.
    float bestSum = 1e9;
    const auto consider = [&](const FourTags& tags) {
        const AngleErrors errors = CornerAngles(tags);
        // Written as a negation so that a NaN sum, which arises when two neighbouring tags share a
        // board corner, is skipped too. Of equal sums the first one stays.
        if (!(errors.sum < bestSum)) return;
        bestSum = errors.sum;
        best = {.tags = {tags[0], tags[1], tags[2], tags[3]}, .angleError = errors.largest};
    };
    for (const TagDetection& topLeft : candidates[0]) {
        for (const TagDetection& bottomLeft : candidates[1]) {
            for (const TagDetection& bottomRight : candidates[2]) {
                for (const TagDetection& topRight : candidates[3])
                    consider({topLeft, bottomLeft, bottomRight, topRight});
            }
        }
    }
    return best;
}

}  // namespace

bool IsValidTag(const TagDetection& tag) {
    const auto& p = tag.p;
    // Opposite edges are taken in the same direction, so the skew of a parallelogram is 0.
    const double skew =
        std::max(angleBetween(p[1] - p[2], p[0] - p[3]), angleBetween(p[0] - p[1], p[3] - p[2]));
    if (skew > 30) return false;
    const auto [shortest, longest] = std::minmax(
        {cv::norm(p[1] - p[0]), cv::norm(p[2] - p[1]), cv::norm(p[3] - p[2]), cv::norm(p[0] - p[3])});
    const bool isParallelogram = skew < 5;
    // A parallelogram with angles of 60 and 120 degrees has an error of 4 * 30 = 120 and passes.
    // An edge of length zero makes the error NaN, the comparison false and the tag invalid.
    return QuadRectangularityError(tag) <= (isParallelogram ? 150 : 120) &&
           longest <= (isParallelogram ? 2.2 : 1.8) * shortest;
}

AngleErrors CornerAngles(const FourTags& tags) {
    AngleErrors errors;
    for (std::size_t k = 0; k < tags.size(); ++k) {
        const auto& p = tags[k].p;
        // Both the tags and their corners go round anticlockwise, so the board's side that arrives
        // at p[2] runs along the tag's edge from p[1], and the side that leaves it along the edge
        // to p[3]. That gives eight angles, two for each side of the board.
        const cv::Point2d arriving = p[2] - boardCornerOf(tags[(k + 3) % 4]);
        const cv::Point2d leaving = boardCornerOf(tags[(k + 1) % 4]) - p[2];
        for (const double angle : {angleBetween(p[2] - p[1], arriving), angleBetween(p[3] - p[2], leaving)}) {
            errors.largest = std::max(errors.largest, static_cast<float>(angle));
            errors.sum += static_cast<float>(angle);
        }
    }
    return errors;
}

std::optional<FourTags> CornerTags::allFour() const {
    if (!tags[0] || !tags[1] || !tags[2] || !tags[3]) return std::nullopt;
    return FourTags{*tags[0], *tags[1], *tags[2], *tags[3]};
}

CornerTags FindFourCorners(std::span<const TagDetection> detections, cv::Size image) {
    Candidates candidates;
    for (const TagDetection& tag : detections) {
        const auto corner = cornerOf(tag);
        if (corner && IsValidTag(tag)) candidates[*corner].push_back(tag);
    }
    const bool complete = std::ranges::none_of(candidates, &std::vector<TagDetection>::empty);
    return complete ? bestAligned(candidates) : nearestToImageCorners(candidates, image);
}

float EstimateAspectRatio(const FourTags& tags) {
    // The length of the side cancels out, since only ratios of edges are used below.
    constexpr float kSide = 1000;
    constexpr float kUnknown = -1;
    const std::array<cv::Point2f, 4> square{{{0, 0}, {0, kSide}, {kSide, kSide}, {kSide, 0}}};
    std::array<cv::Point2f, 4> board;
    std::ranges::transform(tags, board.begin(), boardCornerOf);
    const cv::Mat toSquare = cv::getPerspectiveTransform(board.data(), square.data());
    if (cv::determinant(toSquare) == 0) return kUnknown;

    std::vector<double> ratios;
    for (std::size_t i = 0; i < tags.size(); ++i) {
        std::vector<cv::Point2d> outline;
        for (const cv::Point2d& corner : tags[i].p)
            outline.emplace_back(std::trunc(corner.x), std::trunc(corner.y));
        cv::perspectiveTransform(outline, outline, toSquare);
        const auto edge = [&](std::size_t k) { return cv::norm(outline[(k + 1) % 4] - outline[k % 4]); };
        // Each next tag is turned by a quarter, and adding i makes up for it: both ratios are an
        // upright edge over a level one. On a board of 2000 x 1000, a tag with sides of 100
        // becomes 50 wide and 100 high in the square, and 100 / 50 = 2 is the board's width over
        // its height.
        ratios.push_back(edge(i) / edge(i + 3));
        ratios.push_back(edge(i + 2) / edge(i + 1));
    }
    // An edge that shrinks to nothing gives an infinite or NaN ratio, and NaN would also break the
    // sort.
    if (!std::ranges::all_of(ratios, [](double ratio) { return std::isfinite(ratio); })) return kUnknown;
    std::ranges::sort(ratios);
    // Leaves out the smallest and the largest of the eight ratios, so one badly placed corner
    // counts for less, and averages the other six.
    return static_cast<float>(std::accumulate(ratios.begin() + 1, ratios.end() - 1, 0.0) /
                              (ratios.size() - 2));
}

}  // namespace vexa
