/*
 * Reports changes among the simulated cameras by calling onChange once for each device that came
 * or went. One thread waits on a stop signal, the cameras' folder and a link to each known camera.
 * The folder leads to findCameras(), which adds cameras, and a link leads to readNews(), which
 * updates or removes one. After the constructor has started the thread, the map of cameras belongs
 * to that thread alone.
 */
#include "platform/simulated/devices/device_events.h"

#include <cstdlib>
#include <map>
#include <thread>

#include <poll.h>
#include <sys/eventfd.h>

#include "platform/linux/system/file_events.h"
#include "platform/simulated/devices/camera_link.h"
#include "platform/system/thread_name.h"

namespace platform {
namespace {

using namespace simulated;

/// Hears of new cameras from their folder, and of plugging and unplugging from the cameras themselves.
class SimulatedWatch final : public DeviceWatch {
public:
    explicit SimulatedWatch(std::function<void()> onChange)
        : onChange_(std::move(onChange)), stop_(::eventfd(0, EFD_CLOEXEC)) {
        std::error_code ignored;
        std::filesystem::create_directories(camerasFolder(), ignored);
        // The watch begins before the first search, so a camera that arrives between the two is
        // still noticed.
        folder_.watch(camerasFolder(), IN_MOVED_TO);
        findCameras();  // What is there already is no change.
        // Started last, since run() uses all the members set up before it.
        thread_ = std::thread([this] { run(); });
    }
    ~SimulatedWatch() override {
        ::eventfd_write(stop_.get(), 1);
        thread_.join();
    }

private:
    struct Camera {
        Link link;
        int devices = 0;
    };

    /// Returns how many devices the cameras have that weren't known before.
    int findCameras() {
        constexpr std::chrono::seconds kPatience{5};  // A camera missed now would be missed for good.
        int devices = 0;
        for (const std::filesystem::path& socket : announcedCameras()) {
            const std::string serial = socket.filename();
            if (cameras_.contains(serial)) continue;
            Camera camera{.link = Link::connect(socket, kPatience)};
            Head head{.call = Call::Watch};
            if (!camera.link || !camera.link.ask(head)) continue;
            camera.devices = head.numbers[0];
            devices += camera.devices;
            cameras_.emplace(serial, std::move(camera));
        }
        return devices;
    }

    int readNews(const std::string& serial) {
        Camera& camera = cameras_.at(serial);
        const int before = camera.devices;
        do {
            Head head;
            if (!camera.link.receive(head)) {
                // A broken link takes all the camera's devices with it, so their former number is
                // the change. Erasing ends the life of camera, and before was copied in time.
                cameras_.erase(serial);
                return before;
            }
            camera.devices = head.numbers[0];
        } while (camera.link.pending());
        // Only the difference between first and last state counts: 2 devices that become 0 give 2,
        // but 2, 0 and 2 again within one reading give 0.
        return std::abs(camera.devices - before);
    }

    void run() {
        nameThisThread("device events");
        for (;;) {
            std::vector<pollfd> sources{{.fd = stop_.get(), .events = POLLIN},
                                        {.fd = folder_.descriptor(), .events = POLLIN}};
            // A copy of the keys, because readNews() may erase from the map. serials[i] belongs to
            // sources[i + 2], after the two fixed sources.
            std::vector<std::string> serials;
            for (const auto& [serial, camera] : cameras_) {
                sources.push_back({.fd = camera.link.descriptor(), .events = POLLIN});
                serials.push_back(serial);
            }
            if (::poll(sources.data(), sources.size(), -1) <= 0) continue;
            if (sources[0].revents) return;
            int changes = 0;
            // Lost cameras are removed before the folder is searched, so one that is announced
            // again under the same serial isn't skipped as known.
            for (std::size_t i = 0; i < serials.size(); ++i) {
                if (sources[i + 2].revents) changes += readNews(serials[i]);
            }
            if (sources[1].revents) {
                folder_.take();
                changes += findCameras();
            }
            // onChange runs on this thread, so it must not destroy the watch, whose destructor
            // joins the thread.
            for (; changes > 0; --changes)
                onChange_();
        }
    }

    std::function<void()> onChange_;
    Descriptor stop_;
    FileEvents folder_;
    std::map<std::string, Camera> cameras_;
    std::thread thread_;
};

}  // namespace

std::unique_ptr<DeviceWatch> simulated::watchDevices(std::function<void()> onChange) {
    return std::make_unique<SimulatedWatch>(std::move(onChange));
}

}  // namespace platform
