#pragma once

#include <cstddef>
#include <span>

#include <opencv2/core/types.hpp>

/// How much two boxes overlap and how far apart they are. A share of an area that is 0 counts as 0, so no
/// measure of finite boxes is NaN.
namespace vexa {
namespace util {

/// All zero if the boxes have nothing in common.
[[nodiscard]] cv::Rect2d BoxIntersection(const cv::Rect2d& a, const cv::Rect2d& b);

/// Intersection over union.
[[nodiscard]] double BoxIoU(const cv::Rect2d& a, const cv::Rect2d& b);
/// The IoU less the share of the enclosing box that neither covers: 1 for equal boxes, towards -1 for far
/// ones.
[[nodiscard]] double BoxGIoU(const cv::Rect2d& a, const cv::Rect2d& b);
/// The IoU times that of the boxes' rows alone, in single precision.
[[nodiscard]] double BoxVerticalIoU(const cv::Rect2d& a, const cv::Rect2d& b);
/// The share of `a` that `b` covers.
[[nodiscard]] double BoxCoverRatio(const cv::Rect2d& a, const cv::Rect2d& b);
/// The share of the smaller box that the other covers.
[[nodiscard]] double BoxMaxCoverRatio(const cv::Rect2d& a, const cv::Rect2d& b);
/// The larger area over the smaller; infinite if one is 0.
[[nodiscard]] double BoxAreaRatio(const cv::Rect2d& a, const cv::Rect2d& b);
[[nodiscard]] double BoxCenterDistance(const cv::Rect2d& a, const cv::Rect2d& b);
/// The same as a share of the enclosing box's diagonal, so below 1; 1 if neither box has a size.
[[nodiscard]] double BoxRelativeDistance(const cv::Rect2d& a, const cv::Rect2d& b);

/// Whether a box that may be the target overlaps another of the list. The target may be any box whose GIoU
/// with it is positive, or the nearest if there is none.
[[nodiscard]] bool IsTargetCrowded(const cv::Rect2d& target, std::span<const cv::Rect2d> boxes);
/// Whether another box of the list overlaps the one at `index` enough to hide a part of it.
[[nodiscard]] bool IsBoxOccluded(std::span<const cv::Rect2d> boxes, std::size_t index);

}  // namespace util

/// Distances between the boxes of one image, from 0 for equal boxes to 2.
class BoxRuler {
public:
    /// `wraps` says that the image's left and right edges meet, as those of a full panorama do.
    BoxRuler(cv::Size image, bool wraps) : width_(image.width), wraps_(wraps) {}

    /// 1 - GIoU, the shorter way round if the image wraps.
    [[nodiscard]] double GIoUDistance(cv::Rect2d a, cv::Rect2d b) const;
    /// Grows with the distance of the centres and with the difference in size. It never goes round.
    [[nodiscard]] static double ShapeDIoUDistance(const cv::Rect2d& a, const cv::Rect2d& b);

private:
    double width_;
    bool wraps_;
};

}  // namespace vexa
