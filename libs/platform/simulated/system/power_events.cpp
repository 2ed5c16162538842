#include "platform/system/power_events.h"

#include <algorithm>
#include <fstream>
#include <thread>

#include "platform/linux/system/file_events.h"
#include "platform/linux/system/stoppable_wait.h"
#include "platform/system/simulated_pc.h"
#include "platform/system/thread_name.h"

// An event happens when its number is written to the file "power" of the simulated PC: 4 when it goes to
// sleep, 18 when it wakes up by itself and 7 when the user wakes it.
namespace platform {
namespace {

constexpr char kFile[] = "power";

PowerEvent eventOf(int kind) {
    switch (kind) {
        case 4:
            return PowerEvent::Suspending;
        case 18:
            return PowerEvent::ResumedAutomatically;
        case 7:
            return PowerEvent::ResumedByUser;
        default:
            return PowerEvent::ResumedOther;
    }
}

class SimulatedPowerWatch final : public PowerWatch {
public:
    explicit SimulatedPowerWatch(std::function<void(PowerEvent, int)> onEvent)
        : onEvent_(std::move(onEvent)) {
        std::error_code ignored;
        std::filesystem::create_directories(simulatedPc(), ignored);
        folder_.watch(simulatedPc(), IN_CLOSE_WRITE);
        thread_ = std::jthread([this](const std::stop_token& stop) { run(stop); });
    }

private:
    void run(const std::stop_token& stop) {
        nameThisThread("power events");
        const StoppableWait wait(stop);
        while (wait.untilReadable(folder_.descriptor())) {
            if (std::ranges::count(folder_.take(), kFile, &FileEvents::Event::name) > 0) tell();
        }
    }

    void tell() const {
        std::ifstream file(simulatedPc() / kFile);
        if (int kind = 0; file >> kind) onEvent_(eventOf(kind), kind);
    }

    const std::function<void(PowerEvent, int)> onEvent_;
    FileEvents folder_;
    std::jthread thread_;
};

}  // namespace

std::unique_ptr<PowerWatch> PowerWatch::create(std::function<void(PowerEvent, int)> onEvent) {
    return std::make_unique<SimulatedPowerWatch>(std::move(onEvent));
}

}  // namespace platform
