#pragma once

#include <cstdint>
#include <vector>

#include <opencv2/core/mat.hpp>

#include "image/status.h"

namespace qorm::isp {

/// A tone curve from 16 to 8 bits.
struct CurveLut {
    std::vector<std::uint8_t> data;  ///< The output for each input sample.
    std::int32_t max_index = 0;      ///< Samples above it take this entry.
};

/// Maps each sample of a CV_16U image through the curve. Both arrays must be a cv::Mat, and may be the same
/// one. `dst_type` has one byte a sample and the channels of `src`. Anything else, and a curve without the
/// entry `max_index`, is an invalid parameter.
Status UseCurve(cv::InputArray src, cv::OutputArray dst, int dst_type, const CurveLut& lut);

}  // namespace qorm::isp
