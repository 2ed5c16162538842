/*
 * Keeps the position asked for and the one shown, and advance() moves the second towards the first
 * by the time passed on the camera's own clock. Both are gimbal angles; inRoom() and ofGimbal()
 * translate them to directions in the room and back, which is where the mounting counts. Speeds
 * and a followed person change the wanted position itself. Whiteboard, overhead, desk view and
 * privacy only bend the goal, so the lens returns to the wanted place afterwards.
 */
#include "camsim/parts/motion.h"

#include <algorithm>
#include <cmath>
#include <utility>

#include "camsim/picture/room.h"

namespace {

// Tenths of a degree: the gimbal arrives long before a program looks again.
constexpr double kTurnPerSecond = 2400;
constexpr double kZoomPerSecond = 600;
constexpr double kLevelOnItsSide = 900;

/// One step towards a place.
void approach(double& value, double wanted, double most) {
    // The limit works both ways and never overshoots: with steps of 240, a way from 0 to 900 goes
    // 240, 480, 720, 900.
    value += std::clamp(wanted - value, -most, most);
}

Motion::Position reversed(Motion::Position position) {
    return {.yaw = -position.yaw, .pitch = -position.pitch, .roll = position.roll, .zoom = position.zoom};
}

}  // namespace

void Motion::restart() {
    mode_ = modeBefore_ = kNormal;
    wanted = shown_ = {};
    panSpeed = tiltSpeed = 0;
    window = {};
    rotation_ = 0;
    target_.reset();
}

Motion::Position Motion::inRoom(Position gimbal) const {
    // Reversing comes before the swap of axes. At rotation 1 a gimbal yaw of -900 turns into 900,
    // and then into a level pitch of 0.
    if (rotation_ == 1 || rotation_ == 2) gimbal = reversed(gimbal);
    if (rotation_ % 2 == 0) return gimbal;
    return {.yaw = -gimbal.pitch,
            .pitch = gimbal.yaw - kLevelOnItsSide,
            .roll = gimbal.roll,
            .zoom = gimbal.zoom};
}

// Undoes inRoom(), so its steps run in the opposite order: first the swap, then the reversal. At
// rotation 3, a room yaw of 100 and pitch of 0 become a gimbal yaw of 900 and pitch of -100.
Motion::Position Motion::ofGimbal(Position room) const {
    Position gimbal = room;
    if (rotation_ % 2 == 1) {
        gimbal.yaw = room.pitch + kLevelOnItsSide;
        gimbal.pitch = -room.yaw;
    }
    return rotation_ == 1 || rotation_ == 2 ? reversed(gimbal) : gimbal;
}

void Motion::setRotation(int quarterTurns) {
    // The aim must be taken while the old rotation still holds. The shown position jumps along, so
    // a new mounting causes no turning.
    const Position aim = inRoom(wanted);
    rotation_ = quarterTurns;
    wanted = shown_ = ofGimbal(aim);
}

Motion::Position Motion::goal(Circumstances circumstances) const {
    Position goal = wanted;
    if (mode_ == kWhiteboard && circumstances.inRoom) goal = {.yaw = -196, .pitch = 42, .zoom = 260};
    if (mode_ == kOverhead) goal.pitch = -700;
    if (mode_ == kDeskView) goal.pitch = deskPitch;
    // Comes last because privacy wins over the pitch of every mode; the yaw stays as the mode set
    // it.
    if (circumstances.privacy) goal.pitch = -900;
    return goal;
}

void Motion::advance(Circumstances circumstances) {
    const OwnClock::Time now = clock_.now();
    const double passed = (now - std::exchange(movedAt_, now)).count();
    // The speeds are meant in the room: at rotation 3, tilting up raises the gimbal's yaw. The
    // limits below belong to the gimbal and so apply after the translation back.
    Position aim = inRoom(wanted);
    aim.yaw += panSpeed * passed;
    aim.pitch += tiltSpeed * passed;
    wanted = ofGimbal(aim);
    wanted.yaw = std::clamp(wanted.yaw, -1800.0, 1800.0);
    wanted.pitch = std::clamp(wanted.pitch, -900.0, 900.0);
    const Position to = goal(circumstances);
    approach(shown_.yaw, to.yaw, kTurnPerSecond * passed);
    approach(shown_.pitch, to.pitch, kTurnPerSecond * passed);
    approach(shown_.roll, to.roll, kTurnPerSecond * passed);
    approach(shown_.zoom, to.zoom, kZoomPerSecond * passed);
}

View Motion::view() const {
    const Position lens = inRoom(shown_);
    View view{
        .yaw = lens.yaw / 10, .pitch = lens.pitch / 10, .roll = lens.roll / 10, .zoom = lens.zoom / 100};
    if (model_.host) {
        // The window moves within what the lens sees at a zoom of 1.
        const double room = 2 * kHalfWidth * (1 - 1 / view.zoom);
        // At a zoom of 1 there is no room and the window has no effect. At 2, an x of 65535 moves
        // the middle by half of kHalfWidth, so the view ends at the lens's own edge. A larger y
        // lies lower, hence the minus for the pitch.
        view.yaw += std::atan((window.x / 65535.0 - 0.5) * room) / kRadians;
        view.pitch -= std::atan((window.y / 65535.0 - 0.5) * room * 9 / 16) / kRadians;
    }
    return view;
}

void Motion::changeMode(int mode) {
    // Without this, setting the same mode again would restart modeAge() and lose the mode before.
    if (mode == mode_) return;
    modeBefore_ = std::exchange(mode_, mode);
    modeSince_ = clock_.now();
    followTarget();
}

std::vector<Person> Motion::people() const {
    if (scriptedPeople_) return *scriptedPeople_;
    const Position lens = inRoom(shown_);
    return room::peopleIn({.yaw = lens.yaw / 10, .pitch = lens.pitch / 10, .zoom = lens.zoom / 100});
}

void Motion::setPeople(std::vector<Person> people) {
    scriptedPeople_ = std::move(people);
    // The target is an index into the list of people, so it means nothing in a new list.
    target_.reset();
}

bool Motion::chooseTarget(float x, float y) {
    const std::vector<Person> there = people();
    const auto distance = [&](const Person& person) {
        return std::hypot(person.x + person.width / 2 - x, person.y + person.height / 2 - y);
    };
    const auto nearest = std::ranges::min_element(there, {}, distance);
    if (nearest == there.end()) return false;
    target_ = static_cast<std::size_t>(nearest - there.begin());
    // Scripted people have no direction in the room, so choosing one sets the target without
    // turning the lens.
    if (!scriptedPeople_) {
        const double scale = 2 * kHalfWidth / (shown_.zoom / 100);
        targetYaw_ =
            inRoom(shown_).yaw + std::atan((nearest->x + nearest->width / 2 - 0.5) * scale) / kRadians * 10;
        followTarget();
    }
    return true;
}

void Motion::followTarget() {
    if (mode_ != kAutoTracking || !target_ || !targetYaw_ || model_.host) return;
    Position aim = inRoom(wanted);
    aim.yaw = *targetYaw_;
    wanted = ofGimbal(aim);
}
