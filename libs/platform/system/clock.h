#pragma once

#include <chrono>
#include <condition_variable>
#include <ctime>
#include <mutex>
#include <stop_token>

/// Time as the long waits of this system see it: retries, time-outs, polling pauses. It runs at the speed of
/// the machine's steady clock; a test may let it run faster, so that a failure after 300 s shows within one.
namespace platform::clock {

using Duration = std::chrono::microseconds;

/// Monotonic time since an arbitrary start.
Duration now();

/// Waits; ends early, with false, when a stop is requested.
bool sleep(Duration duration, std::stop_token stop = {});

/// A moment as the user's calendar and clock show it.
std::tm localTime(std::chrono::system_clock::time_point moment);

/// How long the machine's own clock takes for a duration of this one (for timers that other libraries run).
Duration onMachine(Duration duration);

/// Waits on a condition for at most the duration; returns what the condition says then.
template <class Lock, class Condition>
bool waitFor(std::condition_variable& changed, Lock& lock, Duration duration, Condition condition) {
    return changed.wait_for(lock, onMachine(duration), std::move(condition));
}

/// Lets time run `factor` times as fast while it lives. For tests; one at a time.
class Faster {
public:
    explicit Faster(double factor);
    ~Faster();
    Faster(const Faster&) = delete;
    Faster& operator=(const Faster&) = delete;
};

}  // namespace platform::clock
