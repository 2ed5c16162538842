#pragma once

#include <atomic>
#include <cstdint>
#include <thread>

#include "uvc/simple_class.h"
#include "uvc/uvc_camera_extend.h"

namespace uvc {

/// Reads what the camera sends as fast as it can, on a thread of its own, and tells how fast that is.
class SpeedTest {
public:
    explicit SpeedTest(simple_class::Mode& usb) : usb_(usb) {}

    /// The device is open and nobody else uses it until the test has ended.
    bool start(std::int32_t seconds, UVCCameraExtendZeruzezera::SpeedReport report);
    /// The thread notices it before its next read.
    void stop() { running_ = false; }
    std::int32_t speed() const { return speed_; }

private:
    void run(const std::stop_token& stop, std::int32_t seconds,
             const UVCCameraExtendZeruzezera::SpeedReport& report);
    void measure(const std::stop_token& stop, std::int32_t seconds,
                 const UVCCameraExtendZeruzezera::SpeedReport& report);

    simple_class::Mode& usb_;
    std::atomic<bool> running_ = false;
    std::atomic<std::int32_t> speed_ = 0;
    std::jthread worker_;
};

}  // namespace uvc
