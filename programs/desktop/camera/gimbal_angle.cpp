/*
 * Turns a point of the picture into the angle that centres it: the point's offset from the middle,
 * divided by the divisor of its band, gives a step that is added to the present angle.
 */
#include "desktop/camera/gimbal_angle.h"

#include <cstdlib>

namespace Webcam {

namespace {

// The lens bends the picture: each band of it has a divisor of its own.
double horizontalDivisor(float offset) {
    if (offset <= -0.3) return 0.0138;
    if (offset <= -0.22) return 0.0128;
    return offset <= 0 ? 0.0125 : 0.0148;
}

double verticalDivisor(float offset) {
    if (offset <= -0.12) return 0.0255;
    if (offset <= 0) return 0.0285;
    return offset <= 0.18 ? 0.0255 : 0.0285;
}

}  // namespace

std::optional<GimbalAngle> ImagePointToGimbalAngle(GimbalAngle now, float x, float y, int rotation) {
    if (std::abs(now.yaw) > 1800 || std::abs(now.pitch) > 1800) return {};
    // Written as a negation so that NaN is turned away too.
    if (!(x >= 0 && x <= 1 && y >= 0 && y <= 1)) return {};

    const bool on_its_side = rotation == 1 || rotation == 3;
    const double sign = rotation < 2 ? 1 : -1;
    const auto horizontal = static_cast<float>(sign * ((on_its_side ? y : x) - 0.5));
    const auto vertical = static_cast<float>(sign * ((on_its_side ? x : y) - 0.5));

    // With x = 0.75 and rotation 0 the offset is 0.25, and 0.25 * 10 / 0.0148 gives a step of
    // about 168.9, or 16.8 degrees once truncated.
    const double yaw_step = horizontal * 10 / horizontalDivisor(horizontal);
    const double pitch_step = vertical * 10 / (verticalDivisor(vertical) * (on_its_side ? 1.777 : 1));
    return GimbalAngle{
        static_cast<std::int16_t>(static_cast<float>(now.yaw + yaw_step)),
        static_cast<std::int16_t>(static_cast<float>(now.pitch + (on_its_side ? pitch_step : -pitch_step)))};
}

}  // namespace Webcam
