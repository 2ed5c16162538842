/*
 * Takes in frame rates as they come and judges the latest one on a timer, which the first setFps()
 * starts. After eight low readings in a row it emits its signal, unless the settings silence it,
 * and counts anew.
 */
#include "desktop/virtual_camera/hand_over/alg_fps_monitor.h"

#include "desktop/common/app_settings.h"
#include "foundation/log.h"

namespace Webcam {
namespace {

constexpr std::chrono::seconds kInterval{3};
constexpr int kLowestSmoothRate = 12;
constexpr int kLowReadings = 8;

}  // namespace

AlgFpsMonitor::AlgFpsMonitor(std::function<bool()> enableCheck) : enable_check_(std::move(enableCheck)) {
    connect(&timer_, &QTimer::timeout, this, &AlgFpsMonitor::onTimeout);
    timer_.setInterval(kInterval);
}

void AlgFpsMonitor::setFps(int fps) {
    if (!timer_.isActive()) timer_.start();
    fps_ = fps;
    fresh_ = true;
}

void AlgFpsMonitor::onTimeout() {
    // A rate of 0 ends the row too; it doesn't count as low.
    if (fps_ == 0 || !enable_check_()) {
        low_count_ = 0;
        return;
    }
    LOG_I() << "FPS: " << fps_;
    // Without a new reading the count stays as it is.
    if (!std::exchange(fresh_, false)) return;
    low_count_ = fps_ < kLowestSmoothRate ? low_count_ + 1 : 0;
    if (low_count_ < kLowReadings) return;
    low_count_ = 0;
    if (!AppSettings::instance()->ignoreFpsTooLowTip()) emit lowFpsDetected();
}

}  // namespace Webcam

#include "moc_alg_fps_monitor.cpp"
