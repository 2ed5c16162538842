/*
 * Keeps the role in which the camera is plugged in, and changes it over time. comeBackAs only
 * notes a departure; advance carries it out with leave once it is due, and 2.5 later on the
 * camera's clock calls enter with the new role. A disk's folder is made by enter and removed by
 * leave.
 */
#include "camsim/parts/bus.h"

#include <fstream>

#include "platform/simulated/devices/camera_link.h"
#include "platform/system/simulated_pc.h"

Bus::Bus(const Identity& identity, const OwnClock& clock) : identity_(identity), clock_(clock) {
    enter(Role::Video);
    // Backdated, so that ExtensionUnits::news, which wants pluggedFor() to be at least 3, finds
    // the sound ready from the start.
    pluggedAt_ -= std::chrono::minutes(1);
}

std::filesystem::path Bus::diskFolder() const {
    const auto letter = static_cast<char>(platform::simulated::kFirstDriveLetter + identity_.port);
    return platform::simulatedPc() / "disks" / std::string(1, letter);
}

const char* Bus::diskLabel() const {
    const bool isFirstModel = identity_.model.productId == kModels.front().productId;
    return isFirstModel ? "KORVEL" : "OSTREL";
}

void Bus::enter(Role role) {
    leave();
    role_ = role;
    plugging_ = static_cast<std::uint64_t>(std::chrono::steady_clock::now().time_since_epoch().count());
    pluggedAt_ = clock_.now();
    if (role != Role::Disk) return;
    std::error_code ignored;
    std::filesystem::create_directories(diskFolder() / "LOG", ignored);
    std::ofstream(diskFolder() / "LOG" / "COMMON.txt") << "firmware " << identity_.firmware << "\r\n";
}

void Bus::leave() {
    std::error_code ignored;
    if (role_ == Role::Disk) std::filesystem::remove_all(diskFolder(), ignored);
    role_ = Role::Away;
    leaving_.reset();
    arriving_.reset();
}

void Bus::comeBackAs(Role role, OwnClock::Time delay) {
    leaving_ = {clock_.now() + delay, role};
}

void Bus::advance() {
    constexpr OwnClock::Time kAway(2.5);
    const OwnClock::Time now = clock_.now();
    if (leaving_ && now >= leaving_->when) {
        // Copied first, because leave() resets leaving_; it resets arriving_ too, so the arrival
        // can be set only after it.
        const Role next = leaving_->role;
        leave();
        arriving_ = {now + kAway, next};
    }
    if (arriving_ && now >= arriving_->when) enter(arriving_->role);
}
