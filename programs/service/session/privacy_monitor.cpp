/*
 * Asks the camera in a loop on a thread of its own and hands each answer to onState on that
 * thread. askNow only sets a flag under lock_ that cuts the wait short; the buffers for the
 * answers belong to the thread and need no lock.
 */
#include "service/session/privacy_monitor.h"

#include <map>
#include <utility>

#include "foundation/log.h"
#include "foundation/log_mute.h"
#include "platform/system/thread_name.h"

namespace korva::vcam {

using namespace std::chrono_literals;

PrivacyMonitor::PrivacyMonitor(std::shared_ptr<uvc::UVCCameraExtendZeruzezera> camera,
                               std::function<void(const State&)> onState)
    : camera_(std::move(camera)), onState_(std::move(onState)), thread_([this](const auto& stop) {
          platform::nameThisThread("privacy monitor");
          run(stop);
          LOG_I() << "PrivacyMonitor thread exited";
      }) {}

void PrivacyMonitor::askNow() {
    std::lock_guard lock(lock_);
    isUrgent_ = true;
    changed_.notify_one();
}

void PrivacyMonitor::run(const std::stop_token& stop) {
    // A camera refuses all for a moment after a change of its mode.
    constexpr int kQuickRetries = 30;
    for (int failures = 0; !stop.stop_requested();) {
        failures = ask() ? 0 : failures + 1;
        // Failures 1 to 30 are followed by 100 ms each, later ones by a second.
        const bool retries = failures > 0 && failures <= kQuickRetries;
        std::unique_lock lock(lock_);
        // After a failure an urgent request doesn't shorten the wait, so a refusing camera isn't
        // asked without pause.
        changed_.wait_for(lock, stop, platform::clock::onMachine(retries ? 100ms : 1s),
                          [&] { return isUrgent_ && failures == 0; });
        // Cleared before the next question: a request that arrives during it ends the following
        // wait at once.
        isUrgent_ = false;
    }
}

bool PrivacyMonitor::ask() {
    // Taken before the question, so that the answer never passes for newer than it is.
    const auto asked = platform::clock::now();
    if (!camera_->GetVideoMode(videoMode_, data_)) return false;
    State state{data_.camera_clicked, data_.privacy, static_cast<uvc::VideoMode>(videoMode_), data_.status,
                asked};
    if (state.isInSmartWhiteboard()) {
        std::map<int, bool> functions;
        qelog::MuteThread(true);  // Each answer would be in the log.
        // If this fails, the last known mirroring stays.
        if (camera_->GetExtendFuncStatus(functions))
            mirroring_ = {.across = functions[static_cast<int>(uvc::ExtendFunc::Mirror)],
                          .vertically = functions[static_cast<int>(uvc::ExtendFunc::VerticalMirror)]};
        qelog::MuteThread(false);
    }
    state.mirroring = mirroring_;
    if (data_.connect_flag != 0) onState_(state);
    return true;
}

}  // namespace korva::vcam
