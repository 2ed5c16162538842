#include "platform/system/power_events.h"

#include <array>
#include <cstring>
#include <fstream>
#include <thread>

#include <poll.h>
#include <sys/eventfd.h>
#include <sys/inotify.h>
#include <unistd.h>

#include "platform/linux/system/descriptor.h"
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

class SimulatedPowerWatch : public PowerWatch {
public:
    explicit SimulatedPowerWatch(std::function<void(PowerEvent, int)> onEvent)
        : onEvent_(std::move(onEvent)) {
        std::error_code ignored;
        std::filesystem::create_directories(simulatedPc(), ignored);
        if (inotify_add_watch(folder_.get(), simulatedPc().c_str(), IN_CLOSE_WRITE) >= 0)
            thread_ = std::thread([this] { watch(); });
    }
    ~SimulatedPowerWatch() override {
        if (!thread_.joinable()) return;
        eventfd_write(stop_.get(), 1);
        thread_.join();
    }

private:
    void watch() {
        nameThisThread("power events");
        std::array<pollfd, 2> both{{{stop_.get(), POLLIN, 0}, {folder_.get(), POLLIN, 0}}};
        while (poll(both.data(), both.size(), -1) >= 0 || errno == EINTR) {
            if (both[0].revents) return;
            if (powerWasWritten()) tell();
        }
    }

    bool powerWasWritten() const {
        alignas(inotify_event) std::array<char, 4096> buffer;
        const ssize_t size = read(folder_.get(), buffer.data(), buffer.size());
        bool written = false;
        for (ssize_t at = 0; at < size;) {
            const auto* const change = reinterpret_cast<const inotify_event*>(buffer.data() + at);
            written |= change->len > 0 && std::strcmp(change->name, kFile) == 0;
            at += ssize_t(sizeof(inotify_event) + change->len);
        }
        return written;
    }

    void tell() const {
        std::ifstream file(simulatedPc() / kFile);
        if (int kind = 0; file >> kind) onEvent_(eventOf(kind), kind);
    }

    std::function<void(PowerEvent, int)> onEvent_;
    Descriptor folder_{inotify_init1(IN_CLOEXEC | IN_NONBLOCK)};
    Descriptor stop_{eventfd(0, EFD_CLOEXEC)};
    std::thread thread_;
};

}  // namespace

std::unique_ptr<PowerWatch> PowerWatch::create(std::function<void(PowerEvent, int)> onEvent) {
    return std::make_unique<SimulatedPowerWatch>(std::move(onEvent));
}

}  // namespace platform
