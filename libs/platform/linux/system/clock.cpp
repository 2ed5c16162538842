/*
 * Provides a clock that can run faster than the machine's, with sleeps and time limits that follow
 * it. A mutex guards the one speed which all threads share. `Faster` sets the factor for as long
 * as it lives, and its end sets 1, whatever held before. The factor must not be 0, since
 * `onMachine` divides by it.
 */
#include "platform/system/clock.h"

#include <algorithm>

#include "platform/system/answer_time.h"

namespace platform::clock {
namespace {

using Machine = std::chrono::steady_clock;

/// How fast time runs, and where it stood when it began to run so.
struct Speed {
    double factor = 1;
    Machine::time_point since{};
    Duration start{};

    Duration at(Machine::time_point moment) const {
        const std::chrono::duration<double, std::micro> passed = moment - since;
        return start + std::chrono::duration_cast<Duration>(passed * factor);
    }
};

std::mutex speedMutex;
Speed speed;

void setSpeed(double factor) {
    const std::lock_guard lock(speedMutex);
    const auto moment = Machine::now();
    // The old speed gives the new start, so time never jumps: after 2 seconds at factor 10 from 0,
    // the next speed starts at 20 seconds.
    speed = {factor, moment, speed.at(moment)};
}

}  // namespace

Duration now() {
    const std::lock_guard lock(speedMutex);
    return speed.at(Machine::now());
}

Duration onMachine(Duration duration) {
    const std::lock_guard lock(speedMutex);
    return std::chrono::duration_cast<Duration>(duration / speed.factor);
}

Duration forAnswer(Duration limit) {
    constexpr Duration kLeast = std::chrono::seconds(5);
    const std::lock_guard lock(speedMutex);
    // Leaves up to 5 real seconds for an answer: a limit of 60 seconds at factor 100 becomes 500,
    // which pass in 5.
    return std::max(limit, std::chrono::duration_cast<Duration>(std::min(limit, kLeast) * speed.factor));
}

bool sleep(Duration duration, std::stop_token stop) {
    std::mutex mutex;
    std::condition_variable_any stopped;
    std::unique_lock lock(mutex);
    // True after the full time, false on a stop. The speed is read once, so a later change does
    // not alter this sleep.
    return !stopped.wait_for(lock, stop, onMachine(duration), [&] { return stop.stop_requested(); });
}

std::tm localTime(std::chrono::system_clock::time_point moment) {
    const std::time_t seconds = std::chrono::system_clock::to_time_t(moment);
    std::tm local{};
    localtime_r(&seconds, &local);
    return local;
}

Faster::Faster(double factor) {
    setSpeed(factor);
}
Faster::~Faster() {
    setSpeed(1);
}

}  // namespace platform::clock
