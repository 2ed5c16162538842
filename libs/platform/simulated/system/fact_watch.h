#pragma once

#include <functional>
#include <thread>

#include "platform/linux/system/file_events.h"
#include "platform/simulated/system/facts.h"

namespace platform::simulated {

/// Tells a fact of the simulated PC on a thread of its own: as it is, and whenever facts.json changes it.
class FactWatch {
public:
    FactWatch(const char* fact, std::function<void(const Json&)> onValue);

private:
    void run(const std::stop_token& stop);

    const char* const fact_;
    const std::function<void(const Json&)> onValue_;
    FileEvents folder_;
    std::jthread thread_;
};

}  // namespace platform::simulated
