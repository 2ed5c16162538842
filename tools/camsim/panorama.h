#pragma once

#include <cmath>
#include <numbers>

/// The painted room all around the lens: yaw -180 to 180 degrees from left to right, pitch 90 to -90 from top
/// to bottom, in three planes of full-range YCbCr, 4:2:0.
namespace panorama {

inline constexpr int kWidth = 8192;
inline constexpr int kHeight = kWidth / 2;

/// Around the eyes of the person in front. Below the panorama the picture shows the same place with closed
/// eyes, from the left end on.
struct Patch {
    int x;
    int y;
    int width;
    int height;
};
inline constexpr Patch kEyes{3782, 1907, 256, 128};
inline constexpr int kFileHeight = kHeight + kEyes.height;

/// Where a place in the panorama lies.
template <class Vec>
Vec direction(float x, float y) {
    const float yaw = (x / kWidth * 2 - 1) * std::numbers::pi_v<float>;
    const float pitch = (0.5f - y / kHeight) * std::numbers::pi_v<float>;
    return {std::sin(yaw) * std::cos(pitch), std::sin(pitch), std::cos(yaw) * std::cos(pitch)};
}

}  // namespace panorama
