#include "desktop/areas/sweep/sweep_path.h"

#include <cmath>

namespace Webcam {
namespace {

using Stops = std::array<int, SweepPath::kStops>;

// All run from left to right in the room. A portrait picture has a row for each rotation.
constexpr Stops kUpright{-1370, -910, -450, 10, 470, 930, 1370};
constexpr Stops kOverturned{1370, 930, 470, 10, -450, -910, -1370};
constexpr std::array<Stops, 4> kPortrait{{{-670, -450, -230, -10, 210, 430, 670},
                                          {-400, -190, 18, 226, 434, 642, 850},
                                          {670, 450, 230, 10, -210, -430, -670},
                                          {850, 642, 434, 226, 18, -190, -400}}};

/// The yaw at which a camera on its side looks straight ahead; on its other side it is the negative.
constexpr int kLevelOnItsSide = 900;
// The stitcher lays portrait pictures at even steps between these degrees.
constexpr double kFirstPortraitYaw = -49;
constexpr double kLastPortraitYaw = 85;

float degrees(int tenths) {
    return static_cast<float>(tenths) / 10;
}

}  // namespace

const Stops& SweepPath::stops() const {
    if (form_.portrait) return kPortrait[static_cast<unsigned>(form_.rotation) % kPortrait.size()];
    return form_.rotation == 2 ? kOverturned : kUpright;
}

bool SweepPath::sweepsPitch() const {
    return form_.portrait && form_.rotation % 2 == 1;
}

int GimbalAngles::*SweepPath::sweptAngle() const {
    return sweepsPitch() ? &GimbalAngles::pitch : &GimbalAngles::yaw;
}

int SweepPath::aboveLevel(GimbalAngles angles) const {
    if (sweepsPitch()) return (form_.rotation == 1 ? -angles.yaw : angles.yaw) - kLevelOnItsSide;
    return form_.rotation == 2 ? -angles.pitch : angles.pitch;
}

GimbalAngles SweepPath::stop(int number, GimbalAngles start) const {
    start.*sweptAngle() = stops()[static_cast<std::size_t>(number)];
    return start;
}

double SweepPath::shareOfWay(GimbalAngles angles) const {
    return static_cast<double>(angles.*sweptAngle() - stops().front()) / (stops().back() - stops().front());
}

SweepPath::Direction SweepPath::directionOf(GimbalAngles angles) const {
    const float pitch = degrees(aboveLevel(angles));
    if (!form_.portrait) return {degrees(form_.rotation == 2 ? -angles.yaw : angles.yaw), pitch};
    return {static_cast<float>(std::lerp(kFirstPortraitYaw, kLastPortraitYaw, shareOfWay(angles))), pitch};
}

double SweepPath::shareOf(GimbalAngles angles) const {
    return showsMirrored() ? 1 - shareOfWay(angles) : shareOfWay(angles);
}

GimbalAngles SweepPath::atShare(double share, GimbalAngles angles) const {
    const double ofWay = showsMirrored() ? 1 - share : share;
    angles.*sweptAngle() = static_cast<int>(std::lerp(stops().front(), stops().back(), ofWay));
    return angles;
}

}  // namespace Webcam
