#pragma once

#include <algorithm>
#include <cerrno>
#include <chrono>
#include <limits>
#include <span>

#include <poll.h>

namespace platform {

/// poll() that signals don't cut short. A negative time waits for ever.
inline int pollFor(std::span<pollfd> descriptors, std::chrono::milliseconds time) {
    using Clock = std::chrono::steady_clock;
    const auto end = Clock::now() + time;
    int ready = 0;
    do {
        const auto left = std::chrono::ceil<std::chrono::milliseconds>(end - Clock::now()).count();
        const auto wait = std::clamp<std::int64_t>(left, 0, std::numeric_limits<int>::max());
        ready =
            poll(descriptors.data(), descriptors.size(), time < time.zero() ? -1 : static_cast<int>(wait));
    } while (ready < 0 && errno == EINTR);
    return ready;
}

}  // namespace platform
