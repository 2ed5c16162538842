#include "platform/devices/device_events.h"

#include <mutex>
#include <utility>

#include "platform/linux/devices/pulse_audio.h"
#include "platform/linux/devices/v4l2/video.h"
#include "platform/simulated/devices/device_events.h"

namespace platform {
namespace {

/// Hears of real cameras and sound devices, and of simulated cameras.
class Watch final : public DeviceWatch {
public:
    explicit Watch(std::function<void()> onChange)
        : onChange_(std::move(onChange)),
          realCameras_(v4l2::watchDevices([this] { tell(); })),
          simulatedCameras_(simulated::watchDevices([this] { tell(); })),
          sound_(pulse::watchDevices([this] { tell(); })) {}

private:
    void tell() {
        std::lock_guard lock(mutex_);
        onChange_();
    }

    std::mutex mutex_;
    const std::function<void()> onChange_;
    const std::unique_ptr<DeviceWatch> realCameras_;
    const std::unique_ptr<DeviceWatch> simulatedCameras_;
    const std::unique_ptr<DeviceWatch> sound_;
};

}  // namespace

std::unique_ptr<DeviceWatch> DeviceWatch::create(std::function<void()> onChange) {
    return std::make_unique<Watch>(std::move(onChange));
}

}  // namespace platform
