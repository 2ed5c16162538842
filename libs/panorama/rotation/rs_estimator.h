#pragma once

#include "panorama/rotation/pair_layout.h"
#include "panorama/rotation/rotation_solve.h"

namespace qorm::elasticflow {

struct MatchRules;

/// Corrects the rotations of a capture's tiles by what the tiles show. It tells of trouble in the log and
/// through the rotations that it leaves. One object serves one capture, by one of its two ways.
///
/// Pictures are bytes with 1, 3 or 4 channels, all of one size. Focal lengths and points are in reference
/// pixels: those of the tiles before they were reduced.
class RsEstimator {
public:
    struct Settings {
        bool refineFocal = false;
        bool useHomography = false;  ///< Matches must fit one homography, instead of one translation.
        bool straighten = false;
        int solvePasses = 1;
    };

    RsEstimator(const CaptureLayout& layout, float focal, cv::Point2f principalPoint,
                const Settings& settings);

    /// The size of the pictures over the reference size. It is kept between 0.01 and 1.
    void SetImageScale(float scale);
    /// See pairLayoutOf.
    void SetOverlapRatio(float ratio) { overlapRatio_ = ratio; }
    /// From 1 to 3; see focalGroupOf. All begin with the first group's focal length.
    void SetFocalGroups(int count);
    [[nodiscard]] std::vector<float> GetFocals() const { return intrinsics_.focals; }

    /// Takes all tiles at once. A tile that is too small for its overlaps leaves `rotations` empty.
    void CalcRotation(std::span<const cv::Mat> images, Rotations& rotations);

    /// Takes the next tile, and does as much of the work as can be done by now. The last one refines
    /// `rotations`. A tile that is too small empties them, after which nothing more is done.
    void Feed4CalcRotation(const cv::Mat& image, Rotations& rotations);
    [[nodiscard]] bool hasAllTiles() const { return imgs_count_ >= layout_.num_images_; }

    /// The pairs that the solve rests on.
    [[nodiscard]] const std::vector<PairMatches>& pairMatches() const { return pair_matches_; }

private:
    struct Pair : PixelPair {
        Features featuresOfA;
        Features featuresOfB;
    };
    struct Times;

    [[nodiscard]] bool SetParams(cv::Size size);
    [[nodiscard]] bool fitsItsPairs(int tile, const cv::Mat& image) const;
    void searchTile(int tile, const cv::Mat& image, const Rotations& rotations);
    [[nodiscard]] cv::Mat PredictOverlapMask(const cv::Matx33f& ofTile, const cv::Matx33f& ofOther) const;
    void addMatches(const Pair& pair, const Rotations& rotations, Times& times);
    [[nodiscard]] Correspondences inliersOf(const Pair& pair, const MatchRules& rules, Times& times) const;
    /// Makes up points that agree with the rotations as they are, which holds the two tiles together.
    void AddPriorMatches(const Pair& pair, const Rotations& rotations);
    void CalcRs(Rotations& rotations);
    void straighten(Rotations& rotations) const;

    CaptureLayout layout_;
    Settings settings_;
    Intrinsics intrinsics_;
    float img_scale_ = 1;
    float overlapRatio_ = 0;

    cv::Size imageSize_;
    std::vector<Pair> active_layout_;
    std::vector<PairMatches> pair_matches_;
    int imgs_count_ = 0;
};

}  // namespace qorm::elasticflow
