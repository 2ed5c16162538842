#pragma once

#include <array>
#include <chrono>
#include <stop_token>

#include <sys/eventfd.h>

#include "platform/linux/system/descriptor.h"
#include "platform/linux/system/poll_for.h"

namespace platform {

/// Waits for descriptors in a way that a request to stop ends.
class StoppableWait {
public:
    static constexpr std::chrono::milliseconds kForEver{-1};

    explicit StoppableWait(const std::stop_token& stop) : onStop_(stop, WakeUp{stopped_.get()}) {}

    /// Also true when reading would fail at once. False after the time, and after a request to stop.
    [[nodiscard]] bool untilReadable(int descriptor, std::chrono::milliseconds time = kForEver) const {
        std::array sources{pollfd{.fd = stopped_.get(), .events = POLLIN},
                           pollfd{.fd = descriptor, .events = POLLIN}};
        return pollFor(sources, time) > 0 && sources[0].revents == 0;
    }

private:
    struct WakeUp {
        int descriptor;
        void operator()() const { ::eventfd_write(descriptor, 1); }
    };

    const Descriptor stopped_{::eventfd(0, EFD_CLOEXEC)};
    const std::stop_callback<WakeUp> onStop_;
};

}  // namespace platform
