#pragma once

#include <functional>
#include <memory>

namespace platform {

/// Tells of plugging and unplugging while it lives: at least one call for each video or audio device that
/// comes or goes, on a thread of its own.
class DeviceWatch {
public:
    static std::unique_ptr<DeviceWatch> create(std::function<void()> onChange);
    virtual ~DeviceWatch() = default;
};

}  // namespace platform
