#include "platform/devices/device_events.h"

#include <mutex>
#include <utility>

#include "platform/linux/devices/pulse_audio.h"
#include "platform/simulated/devices/device_events.h"

namespace platform {
namespace {

/// Hears of real sound devices and of simulated cameras.
class Watch final : public DeviceWatch {
public:
    explicit Watch(std::function<void()> onChange)
        : onChange_(std::move(onChange)),
          cameras_(simulated::watchDevices([this] { tell(); })),
          sound_(pulse::watchDevices([this] { tell(); })) {}

private:
    void tell() {
        std::lock_guard lock(mutex_);
        onChange_();
    }

    std::mutex mutex_;
    const std::function<void()> onChange_;
    const std::unique_ptr<DeviceWatch> cameras_;
    const std::unique_ptr<DeviceWatch> sound_;
};

}  // namespace

std::unique_ptr<DeviceWatch> DeviceWatch::create(std::function<void()> onChange) {
    return std::make_unique<Watch>(std::move(onChange));
}

}  // namespace platform
