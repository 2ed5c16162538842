#pragma once

#include <optional>

#include <opencv2/core/mat.hpp>

#include "panorama/geometry/capture_layout.h"

namespace qorm::elasticflow {

/// `matrix` times the rotation by `degrees` about the z axis.
[[nodiscard]] cv::Matx33f RotateAboutZ(float degrees, const cv::Matx33f& matrix = cv::Matx33f::eye());

/// A picture of the sphere in which a tile near a pole keeps its shape, as it doesn't in the panorama. Its
/// rows follow one meridian over the pole, its columns run sideways from it.
class RowView {
public:
    static constexpr int kSide = 600;
    /// The columns that RemapWrapPadded adds on each side.
    static constexpr int kBorder = 1;

    /// Degrees from the zenith, of the first and the last row. They are negative on the meridian's far side.
    struct PolarRange {
        float from;
        float to;
    };

    /// `ringAngle` turns the meridian about the vertical, in degrees.
    RowView(float ringAngle, PolarRange range);

    /// The view for the tile that is fed at this step; none if it is matched in the panorama itself.
    [[nodiscard]] static std::optional<RowView> ofStep(const CaptureLayout& layout, int step);

    /// For each pixel of the view, its place in a panorama of this size, for RemapWrapPadded (CV_32FC2).
    [[nodiscard]] cv::Mat CalcRowViewMap(cv::Size panorama) const;
    /// For each pixel of a part of the panorama, its place in the view or beyond its edges (CV_32FC2).
    [[nodiscard]] cv::Mat CalcRowViewInvMap(cv::Size panorama, cv::Rect part) const;

private:
    float ringAngle_;
    float firstRow_;  ///< Its polar angle in radians.
    float pixelsPerRadian_;
};

/// cv::remap of a picture whose left and right edges meet, with 0 beyond it. The map's x counts from the
/// first of the added columns.
[[nodiscard]] cv::Mat RemapWrapPadded(const cv::Mat& source, const cv::Mat& map);

}  // namespace qorm::elasticflow
