#pragma once

#include <array>
#include <cstdint>

#include <opencv2/core/mat.hpp>

#include "panorama/isp/raw_type.h"

namespace qorm::elasticflow {

/// What a blend of raw frames must know of their sensor.
struct IspParamBlock {
    isp::RawType raw_type = isp::RawType::GRBG;
    std::array<float, 4> black_level{};  ///< For each place of the Bayer cell, row by row.
    float white_level = 65535;
    std::array<float, 3> wb_gain{1, 1, 1};  ///< Red, green and blue.
};

/// The value for the first place of the Bayer cell that has this colour; 0 if none has it.
[[nodiscard]] float BayerValueForChannel(int channel, std::uint32_t filterCode,
                                         const std::array<float, 4>& values);

/// Balances the white of an RGB panorama of 16 bits, and stretches it by the share of the black level.
void applyRawGain(cv::Mat& pano, const IspParamBlock& params);

}  // namespace qorm::elasticflow
