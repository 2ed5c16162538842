/*
 * Packs the camera's state into the 62 bytes of one control, and unpacks a written value into
 * Motion. Both ways share the offsets of the position: yaw or window at 38, pitch at 42, roll at
 * 46, zoom at 50 and desk pitch at 52. A write changes the mode first, and the new mode decides
 * which of the other bytes count. A read changes state too: it stores the privacy for the next
 * read.
 */
#include "camsim/parts/mode_report.h"

#include <algorithm>
#include <cmath>

namespace {

// Lies outside the widest range, -1800 to 1800, so it can stand for an axis to leave alone.
constexpr std::int32_t kKeepAngle = 3610;
constexpr std::uint16_t kKeepWindow = 65535;
constexpr int kWhiteboardFound = 2;
constexpr int kDeskViewFailed = 17;

}  // namespace

void ModeReport::restart() {
    scriptedStatus.reset();
    flags = 0;
    mask_ = 0;
}

void ModeReport::changedHere(int maskBit) {
    // mask() drops the bits whose time is over, and those still alive get the new deadline as
    // well. Bits set at 0 and 2 seconds both last until 4.5; with the second set at 3 seconds, the
    // first is gone.
    mask_ = mask() | 1u << maskBit;
    maskUntil_ = clock_.now() + OwnClock::Time(2.5);
}

int ModeReport::status() const {
    if (motion_.mode() == Motion::kWhiteboard)
        return motion_.modeAge().count() < 2 ? 1 : scriptedStatus.value_or(kWhiteboardFound);
    return motion_.mode() == Motion::kDeskView && scriptedStatus == kDeskViewFailed ? kDeskViewFailed : 0;
}

Bytes ModeReport::read(const News& news) {
    const bool late = staleMode || (motion_.mode() == Motion::kDeskView && motion_.modeAge().count() < 0.5);
    Bytes value(62);
    value[0] = static_cast<std::uint8_t>(late ? motion_.modeBefore() : motion_.mode());
    value[1] = static_cast<std::uint8_t>(status());
    if (motion_.mode() == Motion::kWhiteboard && value[1] == kWhiteboardFound) {
        // 36 bytes end just before the position at 38. The 44 of the short form run into it, so
        // that form returns before position, status word and stored privacy are touched.
        std::copy_n(whiteboard_.begin(), news.scriptedLength == 46 ? 44 : 36, value.begin() + 2);
        if (news.scriptedLength == 46) return value;
    }
    putPosition(value);
    constexpr std::uint16_t kConnected = 1 << 11;
    store(value, 54, static_cast<std::uint16_t>(kConnected | flags | privacyReported_ | news.hasEvents << 5));
    store(value, 56, mask());
    store(value, 60, static_cast<std::uint16_t>(news.soundReady | news.heard << 1));
    privacyReported_ = news.privacy;  // Reported one question late, as the real ones do.
    return value;
}

// Tells the place asked for, even while the lens is still on its way.
void ModeReport::putPosition(Bytes& value) const {
    const Motion::Position& wanted = motion_.wanted;
    if (model_.host) {
        store(value, 38, motion_.window);
    } else {
        store(value, 38, static_cast<std::int32_t>(std::lround(wanted.yaw)));
    }
    store(value, 42, static_cast<std::int32_t>(std::lround(wanted.pitch)));
    store(value, 46, static_cast<std::int32_t>(std::lround(wanted.roll)));
    store(value, 50, static_cast<std::int16_t>(std::lround(wanted.zoom)));
    store(value, 52, motion_.deskPitch);
}

void ModeReport::write(const Bytes& value) {
    const int mode = value[0];
    motion_.changeMode(mode);
    // Only bit 1 comes from the program: flags of 5 and a written word of 0xFFFF give 7.
    flags = static_cast<std::uint16_t>((flags & ~2) | (load<std::uint16_t>(value, 54) & 2));
    if (mode == Motion::kWhiteboard) {
        // Zeros in all of the first 36 bytes keep the whiteboard stored before.
        if (std::any_of(value.begin() + 2, value.begin() + 38, [](std::uint8_t byte) { return byte != 0; }))
            whiteboard_.assign(value.begin() + 2, value.begin() + 46);
        if (load<std::int32_t>(value, 38) == kKeepAngle) return;  // The rest is empty then, on every model.
    }
    takePosition(value);
    if (const auto pitch = load<std::int16_t>(value, 52); mode == Motion::kDeskView && pitch != 0)
        motion_.deskPitch = pitch;
}

void ModeReport::takePosition(const Bytes& value) {
    Motion::Position& wanted = motion_.wanted;
    const auto yaw = load<std::int32_t>(value, 38);
    const auto pitch = load<std::int32_t>(value, 42);
    const auto roll = load<std::int32_t>(value, 46);
    const auto zoom = load<std::int16_t>(value, 50);
    if (model_.host) {
        // Here x and y are the two halves of the bytes that hold the yaw on other models, and each
        // can be kept alone.
        if (const auto x = load<std::uint16_t>(value, 38); x != kKeepWindow) motion_.window.x = x;
        if (const auto y = load<std::uint16_t>(value, 40); y != kKeepWindow) motion_.window.y = y;
    } else if (yaw != kKeepAngle && !(model_.productId == 0x4c01 && yaw == 0 && pitch == kKeepAngle)) {
        wanted.yaw = std::clamp(yaw, -1800, 1800);
    }
    if (pitch != kKeepAngle) wanted.pitch = std::clamp(pitch, -900, 900);
    if (roll != kKeepAngle) wanted.roll = std::clamp(roll, -1800, 1800);
    if (zoom != 0) wanted.zoom = std::clamp<int>(zoom, 100, 400);
}
