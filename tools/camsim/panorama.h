#pragma once

#include <cmath>
#include <numbers>

/// The painted room all around the lens: yaw -180 to 180 degrees from left to right, pitch 90 to -90 from top
/// to bottom, in three planes of full-range YCbCr, 4:2:0.
namespace panorama {

inline constexpr int kWidth = 8192;
inline constexpr int kHeight = kWidth / 2;

/// Where a place in the panorama lies.
template <class Vec>
Vec direction(float x, float y) {
    const float yaw = (x / kWidth * 2 - 1) * std::numbers::pi_v<float>;
    const float pitch = (0.5f - y / kHeight) * std::numbers::pi_v<float>;
    return {std::sin(yaw) * std::cos(pitch), std::sin(pitch), std::cos(yaw) * std::cos(pitch)};
}

}  // namespace panorama
