#pragma once

#include <cstdint>
#include <filesystem>
#include <optional>

#include "camsim/parts/identity.h"
#include "camsim/parts/own_clock.h"

/// As what a camera is plugged in. Each plugging-in has a number of its own.
class Bus {
public:
    enum class Role { Away, Video, Vendor, Disk };

    /// The camera has been there for a while.
    Bus(const Identity& identity, const OwnClock& clock);

    [[nodiscard]] Role role() const { return role_; }
    [[nodiscard]] std::uint64_t plugging() const { return plugging_; }
    [[nodiscard]] bool is(Role role, std::uint64_t plugging) const {
        return role == role_ && plugging == plugging_;
    }
    [[nodiscard]] OwnClock::Time pluggedFor() const { return clock_.now() - pluggedAt_; }
    [[nodiscard]] std::filesystem::path diskFolder() const;
    [[nodiscard]] const char* diskLabel() const;

    void enter(Role role);
    void leave();
    /// Leaves after the delay, and comes back some seconds later.
    void comeBackAs(Role role, OwnClock::Time delay = OwnClock::Time(0.3));
    void advance();

    /// How long each request is on the cable, which carries one at a time. Set by a script.
    std::chrono::milliseconds requestTime{0};

private:
    struct Change {
        OwnClock::Time when;
        Role role;
    };

    const Identity& identity_;
    const OwnClock& clock_;
    Role role_ = Role::Away;
    std::uint64_t plugging_ = 0;
    OwnClock::Time pluggedAt_{};
    std::optional<Change> leaving_;
    std::optional<Change> arriving_;
};
