/*
 * Finds simulated cameras and passes calls for their controls on to them over local connections.
 * Listing gives each camera's socket as its reference, and opening looks the camera up by it and
 * makes a SimulatedInput. Every control call there fills a Head, sends it through ask() and takes
 * the result and numbers from the same Head, which the answer has overwritten. Connections that
 * end a call in order are kept for later calls; the mutex guards only that store, not the talk
 * with the camera.
 */
#include <algorithm>
#include <cstring>
#include <mutex>

#include "platform/simulated/devices/camera_link.h"
#include "platform/simulated/devices/simulated_video.h"

namespace platform {
namespace {

using namespace simulated;

/// A camera's controls. Each call has a connection to itself while it lasts, so calls don't wait for each
/// other.
class SimulatedInput final : public VideoInput {
public:
    SimulatedInput(std::filesystem::path socket, std::uint64_t plugging)
        : socket_(std::move(socket)), plugging_(plugging) {}

    DeviceResult getProperty(const PropertyAddress& address, std::span<std::byte> data,
                             std::size_t& returned) override {
        const PropertyHead property = wire(address);
        Head head{.call = Call::GetProperty};
        // The request carries how much the caller has room for, at most kLongestProperty.
        head.numbers[0] = static_cast<std::int32_t>(std::min<std::size_t>(data.size(), kLongestProperty));
        // The head is captured by reference because the reader runs after the answer has replaced
        // the request in it.
        return ask(head, std::as_bytes(std::span(&property, 1)), [&](Link& link) {
            // This is the size the camera reports, which can differ from the number of bytes
            // copied; a negative one counts as 0.
            returned = static_cast<std::size_t>(std::max(head.numbers[0], 0));
            const std::size_t size = std::min<std::size_t>(head.size, data.size());
            // What doesn't fit is skipped rather than left, or the next call on this connection
            // would take it for its answer. With room for 16 bytes and an answer of 20, 16 are
            // read and 4 skipped.
            return link.read(data.first(size)) && link.skip(head.size - size);
        });
    }

    DeviceResult setProperty(const PropertyAddress& address, std::span<const std::byte> data) override {
        // Checked before anything is copied, since the message below has a fixed size.
        if (data.size() > kLongestProperty) return device_result::kFailed;
        std::array<std::byte, sizeof(PropertyHead) + kLongestProperty> message;
        const PropertyHead property = wire(address);
        std::memcpy(message.data(), &property, sizeof property);
        std::ranges::copy(data, message.begin() + sizeof property);
        Head head{.call = Call::SetProperty};
        return ask(head, std::span(message).first(sizeof property + data.size()));
    }

    DeviceResult range(CameraControl control, ControlRange& range) override {
        return readRange(kCameraControls, static_cast<std::int32_t>(control), range);
    }
    DeviceResult range(VideoProcessing control, ControlRange& range) override {
        return readRange(kVideoProcessing, static_cast<std::int32_t>(control), range);
    }
    DeviceResult get(CameraControl control, std::int32_t& value, std::int32_t& flags) override {
        return readControl(kCameraControls, static_cast<std::int32_t>(control), value, flags);
    }
    DeviceResult get(VideoProcessing control, std::int32_t& value, std::int32_t& flags) override {
        return readControl(kVideoProcessing, static_cast<std::int32_t>(control), value, flags);
    }
    DeviceResult set(CameraControl control, std::int32_t value, std::int32_t flags) override {
        return writeControl(kCameraControls, static_cast<std::int32_t>(control), value, flags);
    }
    DeviceResult set(VideoProcessing control, std::int32_t value, std::int32_t flags) override {
        return writeControl(kVideoProcessing, static_cast<std::int32_t>(control), value, flags);
    }

    // The answer is a flat list in which one entry begins a pin and those after it are its
    // capabilities. A begin, two capabilities and another begin make two pins, the first with two
    // capabilities and the second with an empty list.
    DeviceResult pins(std::vector<VideoPin>& pins) override {
        Head head{.call = Call::Pins};
        return ask(head, {}, [&](Link& link) {
            std::vector<WirePinEntry> entries(head.size / sizeof(WirePinEntry));
            if (!link.read(std::as_writable_bytes(std::span(entries)))) return false;
            // Cleared only once the entries have been read, so a broken connection leaves the
            // caller's list as it was.
            pins.clear();
            for (const WirePinEntry& entry : entries) {
                if (entry.beginsPin) {
                    pins.push_back({.output = true, .category = entry.category});
                    // A pin that can't be read has no list at all, which differs from an empty
                    // one; capabilities that follow it are dropped.
                    if (entry.readable) pins.back().capabilities.emplace();
                } else if (!pins.empty() && pins.back().capabilities) {
                    pins.back().capabilities->push_back(entry.capability);
                }
            }
            return true;
        });
    }

private:
    static constexpr std::size_t kLongestProperty = 4096;

    // An address without a node is sent as node 0.
    static PropertyHead wire(const PropertyAddress& address) {
        return {.set = address.set, .id = address.id, .node = address.node.value_or(0)};
    }

    // Null when no connection is idle. Taking it out of the store makes it the caller's alone
    // until ask() puts it back.
    std::unique_ptr<Link> takeLink() {
        const std::lock_guard lock(mutex_);
        if (idle_.empty()) return nullptr;
        auto link = std::move(idle_.back());
        idle_.pop_back();
        return link;
    }

    /// Asks the camera; `readAnswer` takes the data that come with its answer.
    template <class Reader>
    DeviceResult ask(Head& head, std::span<const std::byte> data, Reader readAnswer) {
        // Set here for every request, so callers needn't fill it in. It stays the value from when
        // the input was opened.
        head.plugging = plugging_;
        auto link = takeLink();
        if (!link) link = std::make_unique<Link>(Link::connect(socket_));
        if (!*link) return device_result::kNotWorking;
        if (!link->ask(head, data)) {
            return link->timedOut() ? device_result::kTimedOut : device_result::kNotWorking;
        }
        // A connection goes back only after its whole answer has been read. On an earlier return
        // it is dropped, since leftover bytes could be taken for a later answer.
        if (!readAnswer(*link)) return device_result::kNotWorking;
        const std::lock_guard lock(mutex_);
        idle_.push_back(std::move(link));
        // A refusal by the camera comes back here as well: the exchange itself was in order, so
        // the connection is kept.
        return head.result;
    }
    DeviceResult ask(Head& head, std::span<const std::byte> data = {}) {
        return ask(head, data, [&](Link& link) { return link.skip(head.size); });
    }

    DeviceResult readRange(ControlSet set, std::int32_t control, ControlRange& range) {
        Head head{.call = Call::GetRange, .numbers = {set, control}};
        const DeviceResult result = ask(head);
        // Negative results are failures, and then the caller's range stays untouched;
        // readControl() keeps to the same rule.
        if (result >= 0) {
            const auto& n = head.numbers;
            range = {.min = n[0], .max = n[1], .step = n[2], .defaultValue = n[3], .capabilities = n[4]};
        }
        return result;
    }
    DeviceResult readControl(ControlSet set, std::int32_t control, std::int32_t& value, std::int32_t& flags) {
        Head head{.call = Call::GetControl, .numbers = {set, control}};
        const DeviceResult result = ask(head);
        if (result >= 0) {
            value = head.numbers[0];
            flags = head.numbers[1];
        }
        return result;
    }
    DeviceResult writeControl(ControlSet set, std::int32_t control, std::int32_t value, std::int32_t flags) {
        Head head{.call = Call::SetControl, .numbers = {set, control, value, flags}};
        return ask(head);
    }

    const std::filesystem::path socket_;
    const std::uint64_t plugging_;
    std::mutex mutex_;
    // Grows to as many connections as there were calls at the same time, and goes with the input.
    std::vector<std::unique_ptr<Link>> idle_;
};

}  // namespace

void simulated::listCameraInputs(std::vector<VideoInputEntry>& inputs) {
    for (const CameraDescription& camera : describeCameras()) {
        // A description may be of a device that shows no camera, and that is no video input.
        if (!camera.camera) continue;
        inputs.push_back({.friendlyName = camera.friendlyName,
                          .displayName = camera.displayName,
                          .reference = camera.socket.string()});
    }
}

DeviceResult simulated::openCameraInput(const VideoInputEntry& entry, std::shared_ptr<VideoInput>& input) {
    // Looked up again because the camera may have gone or been plugged in anew since it was
    // listed.
    const auto camera = describeCamera(entry.reference);
    if (!camera || !camera->camera) return device_result::kNotWorking;
    input = std::make_shared<SimulatedInput>(camera->socket, camera->plugging);
    return device_result::kOk;
}

}  // namespace platform
