/*
 * Translates between the edges that a user sees in the picture and the yaw and pitch limits that
 * the camera stores. kMountings gives, for each quarter turn, the gimbal angle behind each
 * direction, its sign and the record's fields at its two ends; the methods look their edge up
 * there through axisOf. Since a sign is 1 or -1, the same multiplication turns a stored angle into
 * a seen one and back.
 */
#include "desktop/areas/tracking/track_area.h"

#include <algorithm>
#include <array>

namespace Webcam {
namespace {

using Record = uvc::UVCTrackAreaInfo;

/// One direction of the picture: the gimbal's angle that runs along it or against it, and the record's limits
/// at its two ends.
struct Axis {
    int GimbalAngles::*angle;
    int sign;
    std::int16_t Record::*low;   ///< The left or the bottom edge.
    std::int16_t Record::*high;  ///< The right or the top edge.
};
struct Mounting {
    Axis across;
    Axis up;
};

constexpr auto kYaw = &GimbalAngles::yaw;
constexpr auto kPitch = &GimbalAngles::pitch;
// After one quarter turn, up in the picture is falling yaw: with the factory's left1 of -450 the
// top edge lies at -1 * -450 = 450.
constexpr std::array<Mounting, 4> kMountings{{
    {{kYaw, 1, &Record::left0, &Record::right0}, {kPitch, 1, &Record::bottom0, &Record::top0}},
    {{kPitch, 1, &Record::bottom1, &Record::top1}, {kYaw, -1, &Record::right1, &Record::left1}},
    {{kYaw, -1, &Record::right0, &Record::left0}, {kPitch, -1, &Record::top0, &Record::bottom0}},
    {{kPitch, -1, &Record::top1, &Record::bottom1}, {kYaw, 1, &Record::left1, &Record::right1}},
}};

const Axis& axisOf(AreaEdge edge, int rotation) {
    // The cast keeps the index in range for a negative rotation too: -1 gives 3.
    const Mounting& mounting = kMountings[static_cast<unsigned>(rotation) % kMountings.size()];
    return TrackArea::isSide(edge) ? mounting.across : mounting.up;
}

bool isHigh(AreaEdge edge) {
    return edge == AreaEdge::Top || edge == AreaEdge::Right;
}

}  // namespace

int TrackArea::angleOf(AreaEdge edge) const {
    const Axis& axis = axisOf(edge, rotation);
    return axis.sign * record.*(isHigh(edge) ? axis.high : axis.low);
}

int TrackArea::angleAt(AreaEdge edge, GimbalAngles position) const {
    const Axis& axis = axisOf(edge, rotation);
    return axis.sign * position.*axis.angle;
}

GimbalAngles TrackArea::withAngle(AreaEdge edge, GimbalAngles position, int angle) const {
    const Axis& axis = axisOf(edge, rotation);
    position.*axis.angle = axis.sign * angle;
    return position;
}

GimbalAngles TrackArea::onEdge(AreaEdge edge, GimbalAngles position) const {
    return withAngle(edge, position, angleOf(edge));
}

GimbalAngles TrackArea::nearestAllowed(AreaEdge edge, GimbalAngles position) const {
    const Axis& axis = axisOf(edge, rotation);
    // With bottom0 at -300 and no rotation, the top edge must lie at -200 or higher: a pitch of
    // -250 becomes -200, one of 100 stays.
    const int opposite = axis.sign * record.*(isHigh(edge) ? axis.low : axis.high);
    const int angle = angleAt(edge, position);
    return withAngle(
        edge, position,
        isHigh(edge) ? std::max(angle, opposite + kLeastSize) : std::min(angle, opposite - kLeastSize));
}

void TrackArea::moveEdge(AreaEdge edge, GimbalAngles position) {
    const Axis& axis = axisOf(edge, rotation);
    // Stored without the sign, since angleOf applies it when reading. The distance to the opposite
    // edge isn't checked here, so ask nearestAllowed first.
    record.*(isHigh(edge) ? axis.high : axis.low) = static_cast<std::int16_t>(position.*axis.angle);
}

void TrackArea::reset() {
    // Both sets of limits are written, so the result doesn't depend on rotation.
    record = {.enabled = record.enabled,
              .editing = record.editing,
              .left0 = -1000,
              .right0 = 1000,
              .top0 = 300,
              .bottom0 = -300,
              .left1 = -450,
              .right1 = 450,
              .top1 = 300,
              .bottom1 = -300,
              .exception_status = record.exception_status};
}

}  // namespace Webcam
