#pragma once

#include <functional>
#include <memory>

namespace platform {

struct SleepHandlers {
    std::function<void()> beforeSleep;  ///< The machine waits for its return, some seconds at most.
    std::function<void()> afterWaking;
};

/// Tells while it lives when the machine goes to sleep and wakes up, on a thread of its own.
class SleepWatch {
public:
    static std::unique_ptr<SleepWatch> create(SleepHandlers handlers);
    virtual ~SleepWatch() = default;
};

}  // namespace platform
