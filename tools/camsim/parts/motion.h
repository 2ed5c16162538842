#pragma once

#include <cstdint>
#include <optional>
#include <vector>

#include "camsim/models.h"
#include "camsim/parts/own_clock.h"
#include "camsim/view.h"

/// Where a camera looks, in which video mode, and whom it sees there.
class Motion {
public:
    enum Mode { kNormal = 0, kAutoTracking = 1, kWhiteboard = 4, kOverhead = 5, kDeskView = 6 };

    /// Angles in tenths of a degree, zoom in percent.
    struct Position {
        double yaw = 0;
        double pitch = 0;
        double roll = 0;
        double zoom = 100;
        bool operator==(const Position&) const = default;
    };
    /// The middle of a host camera's window on its sensor, from 0 to 65535.
    struct Window {
        std::uint16_t x = 32768;
        std::uint16_t y = 32768;
    };
    /// What turns the lens away from where it was told to look.
    struct Circumstances {
        bool privacy = false;
        bool inRoom = true;  ///< Only there does it know where the whiteboard hangs.
    };

    Motion(const Model& model, const OwnClock& clock) : model_(model), clock_(clock) {}

    /// As after plugging in.
    void restart();
    /// The lens turns on towards its goal.
    void advance(Circumstances circumstances);
    [[nodiscard]] bool moving(Circumstances circumstances) const { return shown_ != goal(circumstances); }
    /// Direction and zoom of what the lens sees now.
    [[nodiscard]] View view() const;

    /// The user mounts the camera another way, and aims it as it was. At 3 it lies on its side: the yaw tilts
    /// the view, which is level at 90 degrees, and the pitch turns it to the left. At 1 and at 2 both angles
    /// run against those of 3 and of 0.
    void setRotation(int quarterTurns);

    [[nodiscard]] int mode() const { return mode_; }
    [[nodiscard]] int modeBefore() const { return modeBefore_; }
    [[nodiscard]] OwnClock::Time modeAge() const { return clock_.now() - modeSince_; }
    void changeMode(int mode);
    /// It has just changed its mode, and refuses requests for the time that a script has set.
    [[nodiscard]] bool settling() const { return mode_ != modeBefore_ && modeAge() < settlingTime; }

    [[nodiscard]] std::vector<Person> people() const;
    /// It sees these instead of those in the room.
    void setPeople(std::vector<Person> people);
    /// The person nearest to a place of the picture is the one to follow. False when nobody is there.
    bool chooseTarget(float x, float y);
    [[nodiscard]] std::optional<std::size_t> target() const { return target_; }

    OwnClock::Time settlingTime{};

    // What the camera was told.
    Position wanted;
    double panSpeed = 0;  ///< Tenths of a degree a second.
    double tiltSpeed = 0;
    Window window;
    std::int16_t deskPitch = -450;

private:
    [[nodiscard]] Position goal(Circumstances circumstances) const;
    /// The yaw and the pitch with which an upright camera would look the same way.
    [[nodiscard]] Position inRoom(Position gimbal) const;
    [[nodiscard]] Position ofGimbal(Position room) const;
    void followTarget();

    const Model& model_;
    const OwnClock& clock_;
    int rotation_ = 0;
    int mode_ = kNormal;
    int modeBefore_ = kNormal;
    OwnClock::Time modeSince_{};
    Position shown_;
    OwnClock::Time movedAt_{};
    std::optional<std::vector<Person>> scriptedPeople_;
    std::optional<std::size_t> target_;
    std::optional<double> targetYaw_;
};
