/*
 * Turns the sensor's levels and white balance into one gain per colour, then multiplies the
 * panorama's samples by them and clips at the white level.
 */
#include "panorama/blend/raw_gain.h"

#include <algorithm>

#include <tbb/parallel_for.h>

namespace qorm::elasticflow {

// Each place takes two bits of the code, lowest first: 0x94 reads 0, 1, 1, 2, so channel 1 gets
// values[1].
float BayerValueForChannel(int channel, std::uint32_t filterCode, const std::array<float, 4>& values) {
    for (std::size_t place = 0; place < values.size(); ++place) {
        if (static_cast<int>((filterCode >> (2 * place)) & 3) == channel) return values[place];
    }
    return 0;
}

void applyRawGain(cv::Mat& pano, const IspParamBlock& params) {
    const std::uint32_t code = isp::FilterCodeFromRawType(params.raw_type);
    cv::Vec3f gains;
    for (int colour = 0; colour < 3; ++colour) {
        const float black = BayerValueForChannel(colour, code, params.black_level);
        const auto span = static_cast<std::uint16_t>(static_cast<int>(params.white_level - black));
        // White 1023 and black 64 give 1023 / 959, about 1.067, times the balance. The limit of 1
        // prevents a division by 0 when both levels are equal.
        gains[colour] = params.white_level * params.wb_gain[colour] / std::max<float>(span, 1);
    }
    tbb::parallel_for(0, pano.rows, [&](int y) {
        auto* sample = pano.ptr<ushort>(y);
        for (int x = 0; x < pano.cols; ++x) {
            for (const float gain : gains.val) {
                *sample = cv::saturate_cast<ushort>(
                    std::min(static_cast<float>(*sample) * gain, params.white_level));
                ++sample;
            }
        }
    });
}

}  // namespace qorm::elasticflow
