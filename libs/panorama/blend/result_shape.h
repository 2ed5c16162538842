#pragma once

#include "panorama/stitch_settings.h"

/// What is done about the parts of a blended panorama that no tile covers, where its mask is 0.
namespace qorm::elasticflow {

/// A large rectangle without such parts, found in steps of `step` pixels; its width is a multiple of 16 and
/// its height even. With `narrow` it gives up height rather than width. It is empty if there is none.
[[nodiscard]] cv::Rect GetInnerRectRefine(const cv::Mat& mask, int step, bool narrow);

/// Finds the share of a full sphere's height that lies below its lowest whole row, and clears that band if
/// the settings ask for it. A `ratio` that is known already is cleared in any case.
Status ClearBottomBand(cv::Mat& pano, cv::Mat& mask, float& ratio, const StitchSettings& settings);

}  // namespace qorm::elasticflow
