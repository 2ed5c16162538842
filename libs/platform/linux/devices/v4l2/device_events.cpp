/*
 * Calls back when a video node in /dev appears, goes or changes its attributes. A thread of its
 * own waits for the file events and makes the call, so onChange runs on that thread. On a
 * simulated PC there is no watch, and the caller gets null.
 */
#include <algorithm>
#include <thread>

#include "platform/linux/devices/v4l2/video.h"
#include "platform/linux/system/file_events.h"
#include "platform/linux/system/stoppable_wait.h"
#include "platform/system/simulated_pc.h"
#include "platform/system/thread_name.h"

namespace platform::v4l2 {
namespace {

/// Hears of cameras from their nodes.
class Watch final : public DeviceWatch {
public:
    explicit Watch(std::function<void()> onChange) : onChange_(std::move(onChange)) {
        events_.watch("/dev", IN_CREATE | IN_DELETE | IN_ATTRIB);
        thread_ = std::jthread([this](const std::stop_token& stop) { run(stop); });
    }

private:
    void run(const std::stop_token& stop) {
        nameThisThread("camera plugs");
        const StoppableWait wait(stop);
        while (wait.untilReadable(events_.descriptor())) {
            const auto isCamera = [](const FileEvents::Event& event) {
                return event.name.starts_with("video");
            };
            // The events are taken in batches, and a batch with several camera nodes makes one
            // call.
            if (std::ranges::any_of(events_.take(), isCamera)) onChange_();
        }
    }

    const std::function<void()> onChange_;
    FileEvents events_;
    // Declared last, so it is stopped and joined before the members it uses are destroyed.
    std::jthread thread_;
};

}  // namespace

std::unique_ptr<DeviceWatch> watchDevices(std::function<void()> onChange) {
    return simulatedPcIsNamed() ? nullptr : std::make_unique<Watch>(std::move(onChange));
}

}  // namespace platform::v4l2
