#pragma once

#include <chrono>

/// The time by which a camera waits. A script may let it pass faster.
class OwnClock {
public:
    using Time = std::chrono::duration<double>;

    [[nodiscard]] Time now() const { return before_ + Time(Machine::now() - since_) * speed_; }

    void setSpeed(double speed) {
        before_ = now();
        since_ = Machine::now();
        speed_ = speed;
    }

private:
    using Machine = std::chrono::steady_clock;

    Time before_{};
    Machine::time_point since_ = Machine::now();
    double speed_ = 1;
};
