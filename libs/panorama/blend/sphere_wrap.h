#pragma once

#include <opencv2/core/mat.hpp>

/// The geometry of a panorama that shows the whole sphere: twice as wide as high, and its ends meet.
namespace qorm::elasticflow::BlenderUtils {

/// Rx(alpha) Ry(beta) Rz(gamma), with the angles in radians.
void EulerRotationMatrix(float alpha, float beta, float gamma, cv::Matx33f& out);

/// For each pixel of a panorama of this size, the place (x, y) from which it comes when the sphere is turned
/// by these angles, as CV_32FC2.
void SphereRotationMap(float alpha, float beta, float gamma, cv::Size size, cv::Mat& table);

/// Moves a plane that lies at `corner` of the panorama through a part of a rotation table, whose size it
/// takes. A plane that goes all the way round needs a `wrapPad` of 1: so many columns of each end continue
/// the other.
void RemapIntoFrame(cv::Mat& plane, const cv::Mat& subTable, cv::Point corner, int wrapPad, int borderMode);

/// Continues each end with the other, by `ratio` of the width. `src` and `dst` may be the same.
void WrapPadHorizontal(const cv::Mat& src, cv::Mat& dst, float ratio);

/// Cuts a padded CV_32FC3 image back to twice its height, and fades what was computed beyond each end into
/// the other end. False, and nothing changes, for another type or where the padding is negative or wider than
/// the rest.
[[nodiscard]] bool WrapCropBlend(cv::Mat& image);

}  // namespace qorm::elasticflow::BlenderUtils
