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
    std::uint16_t firstWeight, secondWeight;
};

/// A row above the source's first keeps both weights, which rounds differently from one whole weight.
inline Taps rowTaps(float place, int last) {
    const int before = cvFloor(place);
    const float fraction = place - static_cast<float>(before);
    const auto weight = [](float share) { return static_cast<std::uint16_t>(cvRound(share * kWholeWeight)); };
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
    const cv::v_uint32x4 weights =
        cv::v_setall_u32(taps.firstWeight | std::uint32_t{taps.secondWeight} << 16);
    return cv::v_shr<4>(cv::v_dotprod(pairs, cv::v_reinterpret_as_s16(weights)));
}

/// From two wide rows back to bytes.
inline void blendRows(const std::uint16_t* upper, const std::uint16_t* lower, const Taps& taps,
                      std::uint8_t* out, int length) {
    const cv::v_uint16x8 ofUpper = cv::v_setall_u16(taps.firstWeight);
    const cv::v_uint16x8 ofLower = cv::v_setall_u16(taps.secondWeight);
    const cv::v_uint16x8 half = cv::v_setall_u16(2);
    int i = 0;
    for (; i + 8 <= length; i += 8) {
        const cv::v_uint16x8 sum = cv::v_mul_hi(cv::v_load(upper + i), ofUpper) +
                                   cv::v_mul_hi(cv::v_load(lower + i), ofLower) + half;
        cv::v_pack_store(out + i, cv::v_shr<2>(sum));
    }
    for (; i < length; ++i) {
        const int sum = (upper[i] * taps.firstWeight >> 16) + (lower[i] * taps.secondWeight >> 16) + 2;
        out[i] = static_cast<std::uint8_t>(sum >> 2);
    }
}

}  // namespace vexa::bilinear
