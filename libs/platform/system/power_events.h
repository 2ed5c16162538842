#pragma once

#include <functional>
#include <memory>

namespace platform {

enum class PowerEvent { Suspending, ResumedAutomatically, ResumedByUser, ResumedOther };

/// Tells while it lives when the machine goes to sleep and wakes up. `kind` is the system's own number of the
/// event. Called on a thread of its own.
class PowerWatch {
public:
    static std::unique_ptr<PowerWatch> create(std::function<void(PowerEvent, int kind)> onEvent);
    virtual ~PowerWatch() = default;
};

}  // namespace platform
