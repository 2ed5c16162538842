#include "service/session/privacy_monitor.h"

#include "foundation/log.h"
#include "platform/system/thread_name.h"

namespace korva::vcam {

using namespace std::chrono_literals;

std::jthread PrivacyMonitor::watch() {
    return std::jthread([this](std::stop_token stop) {
        platform::nameThisThread("privacy monitor");
        do {
            ask();
        } while (platform::clock::sleep(answers_ == Answers::Late ? 100ms : 1s, stop));
        LOG_I() << "PrivacyMonitor thread exited";
    });
}

bool PrivacyMonitor::askNow() {
    if (answers_ == Answers::Given) ask();
    return answers_ == Answers::Given;
}

void PrivacyMonitor::ask() {
    constexpr auto kLongestChange = 3s;  // Of a camera's mode.
    std::lock_guard lock(asking_);
    const bool answered = camera_->GetVideoMode(videoMode_, data_);
    const auto now = platform::clock::now();
    if (answered) answeredAt_ = now;
    const bool missing = now - answeredAt_ >= kLongestChange;
    if (missing) videoMode_ = static_cast<int>(uvc::VideoMode::Normal);
    if ((answered && data_.connect_flag != 0) || missing)
        onState_(
            {data_.camera_clicked, data_.privacy, static_cast<uvc::VideoMode>(videoMode_), data_.status});
    answers_ = answered ? Answers::Given : missing ? Answers::Missing : Answers::Late;
}

}  // namespace korva::vcam
