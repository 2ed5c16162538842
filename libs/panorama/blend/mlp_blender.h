#pragma once

#include <vector>

#include <opencv2/core/mat.hpp>

#include "image/status.h"

namespace qorm::elasticflow::BlenderUtils {

/// The places in `mlp_in`: a picture, and the differences between each of its pixels and the four neighbours.
enum Component { kIntensity, kForwardX, kForwardY, kBackwardX, kBackwardY, kComponentCount };

/// The picture that has the given differences and stays near the given intensity: a screened Poisson
/// equation, solved by the cosine transform. The five components are floats of one size with up to three
/// channels. A result that would be negative somewhere is lifted as a whole.
Status MLPBlender(const std::vector<cv::Mat>& mlp_in, cv::Mat& out);

}  // namespace qorm::elasticflow::BlenderUtils
