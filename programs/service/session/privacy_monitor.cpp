#include "service/session/privacy_monitor.h"

#include "foundation/log.h"
#include "platform/system/clock.h"
#include "platform/system/thread_name.h"

namespace korva::vcam {

using namespace std::chrono_literals;

std::jthread PrivacyMonitor::watch() {
    return std::jthread([this](std::stop_token stop) {
        platform::nameThisThread("privacy monitor");
        do {
            ask();
        } while (platform::clock::sleep(1s, stop));
        LOG_I() << "PrivacyMonitor thread exited";
    });
}

void PrivacyMonitor::askNow() {
    if (answers_) ask();
}

void PrivacyMonitor::ask() {
    std::lock_guard lock(asking_);
    answers_ = camera_->GetVideoMode(videoMode_, data_);
    if (data_.connect_flag != 0)
        onState_(
            {data_.camera_clicked, data_.privacy, static_cast<uvc::VideoMode>(videoMode_), data_.status});
}

}  // namespace korva::vcam
