#pragma once

#include <cstdint>
#include <optional>

namespace Webcam {

/// Where a gimbal looks, in tenths of a degree.
struct GimbalAngle {
    std::int16_t yaw = 0;
    std::int16_t pitch = 0;
};

/// Where the gimbal must look to have this point of its picture (fractions of it) in the middle. The camera
/// is turned by `rotation` quarters. Nothing for a point outside the picture or an angle that no gimbal has.
std::optional<GimbalAngle> ImagePointToGimbalAngle(GimbalAngle now, float x, float y, int rotation);

}  // namespace Webcam
