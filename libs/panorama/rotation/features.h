#pragma once

#include <optional>
#include <vector>

#include <opencv2/core/mat.hpp>

/// Finds the same spots in two pictures. Errors of OpenCV pass through as exceptions.
namespace qorm::elasticflow {

struct Features {
    std::vector<cv::Point2f> points;
    cv::Mat descriptors;  ///< One row for each point.
};

/// Entry k of both lists is one spot, as picture a and picture b show it.
struct Correspondences {
    [[nodiscard]] int count() const { return static_cast<int>(a.size()); }
    void add(cv::Point2f inA, cv::Point2f inB) {
        a.push_back(inA);
        b.push_back(inB);
    }

    std::vector<cv::Point2f> a;
    std::vector<cv::Point2f> b;
};

struct FeatureSearch {
    int maxFeatures = 500;
    int levels = 16;       ///< Of the detector's pyramid.
    float scale = 1;       ///< The picture is searched at this share of its size.
    float imageScale = 1;  ///< The picture's size over the size in which the points are wanted.
    cv::Point offset;      ///< Added to each point at the end.
    bool grid = false;     ///< Searches 2 x 4 cells, each for `maxFeatures`, and ignores the mask.
    cv::Mat mask;          ///< Where to search, in the picture's size. Empty for everywhere.
};

/// `image` has bytes: gray, BGR or BGRA.
[[nodiscard]] Features ExtractOrbFeatures(const cv::Mat& image, const FeatureSearch& search);

/// Which of the sorted descriptor distances is still good enough for a match.
enum class DistanceRank { FiftyFirst, BestSixtyFourth };

struct CrossCheck {
    int baseThreshold = 30;  ///< A distance up to this is good enough whatever its rank.
    DistanceRank rank = DistanceRank::FiftyFirst;
    float maxDisplacement = 0;  ///< Along each axis; 0 for no limit.
};

/// The features that are each other's best match. None when `a` has fewer than 10.
[[nodiscard]] Correspondences MatchCrossCheck(const Features& a, const Features& b,
                                              const CrossCheck& check = {});

struct RatioCheck {
    float ratio = 0.3f;         ///< By this share the best match must be nearer than the second best.
    float maxDisplacement = 0;  ///< Along each axis; 0 for no limit.
};

/// The same for matches that stand out from the second best.
[[nodiscard]] Correspondences MatchKnnRatio(const Features& a, const Features& b,
                                            const RatioCheck& check = {});

/// The matches whose displacement is nearer than `threshold` to the median along each axis. None of fewer
/// than 3.
[[nodiscard]] Correspondences FilterTranslationConsistent(const Correspondences& matches, float threshold);

/// The matches that one homography explains within `threshold` pixels. It needs at least 4.
[[nodiscard]] Correspondences filterByHomography(const Correspondences& matches, double threshold);

struct ShiftSearch {
    int divisor = 2;  ///< A shift may be as large as the picture's side divided by this.
    double scale = 1;
    bool useRatioMatcher = true;
    bool useHomography = true;
};

/// Finds how far the content of `imageB` lies from that of `imageA`, and replaces `imageB` by a picture in
/// which it lies at the same place. Without a clear shift it returns nothing and leaves `imageB` alone.
[[nodiscard]] std::optional<cv::Point2f> EstimateShiftAndAlign(const cv::Mat& imageA, cv::Mat& imageB,
                                                               const ShiftSearch& search = {});

}  // namespace qorm::elasticflow
