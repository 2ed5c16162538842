#pragma once

#include <algorithm>
#include <cstdint>

#include <opencv2/core/hal/intrin.hpp>

/// What resizing bytes bilinearly is made of, with weights like OpenCV's: first each row that is needed gets
/// the target's width, then two such rows make one of the target.
namespace vexa::bilinear {

inline constexpr float kWholeWeight = 2048;

/// The two source columns or rows that make one of the target, and their shares of kWholeWeight.
struct Taps {
    int first, second;
    std::uint32_t firstWeight, secondWeight;
};

/// A row above the source's first keeps both weights, which rounds differently from one whole weight.
inline Taps rowTaps(float place, int last) {
    const int before = cvFloor(place);
    const float fraction = place - static_cast<float>(before);
    const auto weight = [](float share) { return static_cast<std::uint32_t>(cvRound(share * kWholeWeight)); };
    return {std::clamp(before, 0, last), std::clamp(before + 1, 0, last), weight(1 - fraction),
            weight(fraction)};
}

inline Taps columnTaps(float place, int last) {
    return rowTaps(std::max(place, 0.0f), last);
}

/// A byte of the wide row is its value * kWholeWeight / 16.
inline std::uint16_t widen(std::uint8_t first, std::uint8_t second, const Taps& taps) {
    return static_cast<std::uint16_t>((taps.firstWeight * first + taps.secondWeight * second) >> 4);
}

/// The same for the three channels of a pixel at once, and a lane without meaning. It reads eight bytes, so
/// the pixel must not be one of the last two in its row.
inline cv::v_int32x4 widenPixel(const std::uint8_t* pixel, const Taps& taps) {
    const cv::v_int16x8 both = cv::v_reinterpret_as_s16(cv::v_load_expand(pixel));
    cv::v_int16x8 pairs, unused;
    cv::v_zip(both, cv::v_rotate_right<3>(both), pairs, unused);
    const cv::v_uint32x4 weights = cv::v_setall_u32(taps.firstWeight | taps.secondWeight << 16);
    return cv::v_shr<4>(cv::v_dotprod(pairs, cv::v_reinterpret_as_s16(weights)));
}

/// From two wide rows back to a byte. Products of 16 bits by 16 become one vector instruction each.
inline int blend(std::uint16_t above, std::uint16_t below, const Taps& taps) {
    const auto share = [](std::uint16_t weight, std::uint16_t value) {
        return static_cast<std::uint16_t>((std::uint32_t{weight} * value) >> 16);
    };
    return (share(taps.firstWeight, above) + share(taps.secondWeight, below) + 2) >> 2;
}

}  // namespace vexa::bilinear
