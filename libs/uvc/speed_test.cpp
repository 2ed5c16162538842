/*
 * Measures how fast the camera can send. After the start command a worker thread reads blocks from
 * the bulk endpoint and turns them into a rate; once the camera has taken the closing command, the
 * worker sends it back to camera mode, frees the mode and gives the final report. The running flag
 * and the rate are atomic, since they are shared between the worker and its callers.
 */
#include "uvc/speed_test.h"

#include <algorithm>
#include <chrono>
#include <limits>
#include <utility>
#include <vector>

#include "foundation/log.h"
#include "platform/system/thread_name.h"

namespace uvc {

using namespace std::chrono_literals;
using simple_class::Request;

namespace {

constexpr std::size_t kReadSize = 0x80000;
constexpr auto kReadTime = 5s;

double secondsSince(platform::clock::Duration start) {
    return std::chrono::duration<double>(platform::clock::now() - start).count();
}

std::int32_t rate(double bytes, double seconds) {
    constexpr double kHighest = std::numeric_limits<std::int32_t>::max();
    // The lower bound on time prevents a division by zero, and the cap comes before the cast,
    // because converting a double that is out of range is undefined.
    return static_cast<std::int32_t>(std::min(kHighest, bytes / std::max(seconds, 1e-6)));
}

}  // namespace

bool SpeedTest::start(std::int32_t seconds, UVCCameraExtendZeruzezera::SpeedReport report) {
    if (worker_.get_id() == std::this_thread::get_id()) return false;  // A report can't start the next test.
    // One byte is sent, so success is 1, and 0 means that it wasn't taken.
    if (const int result = simple_class::sendByte(usb_.device(), Request::SpeedTest, 1); result <= 0) {
        LOG_E() << "send the command that start usb_speed_test is failed, errinfo "
                << platform::usbErrorName(result);
        return false;
    }
    // Set before the thread exists, or its loop could end before the first read.
    running_ = true;
    worker_ = std::jthread([this, seconds, report = std::move(report)](const std::stop_token& stop) {
        platform::nameThisThread("usb speed test");
        run(stop, seconds, report);
    });
    return true;
}

void SpeedTest::run(const std::stop_token& stop, std::int32_t seconds,
                    const UVCCameraExtendZeruzezera::SpeedReport& report) {
    measure(stop, seconds, report);
    const int result = simple_class::sendByte(usb_.device(), Request::SpeedTest, 0);
    if (result <= 0) {
        LOG_E() << "send the command that close usb_speed_test is failed, errinfo"
                << platform::usbErrorName(result);
        usb_.end();
        return;
    }
    usb_.leave();
    platform::clock::sleep(5s, stop);  // Then it is a camera again.
    running_ = false;
    // Freed before the last report, so that the callback doesn't run while the mode is held.
    usb_.end();
    if (report) report(speed_, true);
}

void SpeedTest::measure(const std::stop_token& stop, std::int32_t seconds,
                        const UVCCameraExtendZeruzezera::SpeedReport& report) {
    std::vector<std::byte> buffer(kReadSize);
    const auto start = platform::clock::now();
    auto window = start;
    double bytes = 0;
    while (running_ && !stop.stop_requested()) {
        int transferred = 0;
        const int result =
            usb_.device().bulkTransfer(simple_class::kFromCamera, buffer, transferred, kReadTime);
        if (result != 0) {
            LOG_E() << "ERROR: read error: " << platform::usbErrorName(result);
            return;
        }
        bytes += transferred;
        const double past = secondsSince(window);
        speed_ = rate(bytes, past);
        // The rate covers only the current window: 40,000,000 bytes in 0.8 s give 50,000,000 per
        // second, and after a full second counting begins anew.
        if (past >= 1.0) {
            window = platform::clock::now();
            bytes = 0;
        }
        if (secondsSince(start) >= seconds) return;
        if (report) report(speed_, false);
    }
}

}  // namespace uvc
