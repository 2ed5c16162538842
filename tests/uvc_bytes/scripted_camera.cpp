/*
 * Stands in for the platform's video inputs, so that code using them talks to the global `camera`
 * instead. `listVideoInputs` hands out the entries in `inputs`, and opening one gives an `Input`
 * that takes its answers from `camera` and logs what is written there. Inputs hold no state of
 * their own, so all that are opened share one script and one log, which last until a test changes
 * them. The script has to be in place before the code under test asks.
 */
#include "scripted_camera.h"

ScriptedCamera camera;
std::vector<platform::VideoInputEntry> inputs;

namespace platform {
namespace {

using namespace device_result;

// A node counts from 1 and must come with the set that belongs to it: node 2 with the second one
// and id 22 gives "B22". A mismatch gives "?", so a wrong address shows up in the log.
std::string nameOf(const PropertyAddress& address) {
    if (!address.node) return "P" + std::to_string(address.id);
    constexpr std::array<Guid, 3> units = {guid("{FAF1672D-B71B-4793-8C91-7B1C9B7F95F8}"),
                                           guid("{E307E649-4618-A3FF-82FC-2D8B5F216773}"),
                                           guid("{A8BD5DF2-1A98-474E-8DD0-D92672D194FA}")};
    const auto unit = *address.node - 1;
    return unit < 3 && units[unit] == address.set ? "ABC"[unit] + std::to_string(address.id) : "?";
}

class Input final : public VideoInput {
    DeviceResult getProperty(const PropertyAddress& address, std::span<std::byte> data,
                             std::size_t& returned) override {
        const std::string name = nameOf(address);
        auto& replies = camera.replies[name];
        const auto reply = ScriptedCamera::bytes(replies.empty() ? "" : replies.front());
        const auto known = camera.lengths.find(name);
        returned = known != camera.lengths.end() ? known->second : reply.empty() ? 255 : reply.size();
        // A question for the length only. It leaves before a reply is used up, so the read that
        // follows gets the reply this length was taken from.
        if (data.empty()) return kMoreData;
        // A reply shorter than the buffer is padded with zeros, a longer one is cut, and both
        // succeed.
        std::ranges::fill(data, std::byte{});
        std::copy_n(reply.begin(), std::min(reply.size(), data.size()), data.begin());
        if (replies.size() > 1) replies.erase(replies.begin());
        return kOk;
    }

    DeviceResult setProperty(const PropertyAddress& address, std::span<const std::byte> data) override {
        // Logged before the check, so refused writes are in the log too. The check takes the whole
        // text: other bytes for the same control go through.
        camera.writes.push_back(nameOf(address) + " " + ScriptedCamera::hex(data));
        return camera.refused.contains(camera.writes.back()) ? kFailed : kOk;
    }

    DeviceResult range(CameraControl, ControlRange&) override { return kFailed; }
    DeviceResult range(VideoProcessing, ControlRange&) override { return kFailed; }
    DeviceResult get(CameraControl control, std::int32_t& value, std::int32_t& flags) override {
        const auto known = camera.standard.find(static_cast<std::int32_t>(control));
        if (known == camera.standard.end()) return kFailed;
        value = known->second;
        flags = kControlAutomatic;
        return kOk;
    }
    DeviceResult get(VideoProcessing control, std::int32_t& value, std::int32_t& flags) override {
        // Both kinds of control share one map and one log, with these moved up by 100: control 3
        // is found under 103.
        return get(static_cast<CameraControl>(static_cast<std::int32_t>(control) + 100), value, flags);
    }
    DeviceResult set(CameraControl control, std::int32_t value, std::int32_t flags) override {
        // Only logged. `standard` keeps its value, so a later `get` doesn't see what was set.
        camera.writes.push_back("control " + std::to_string(static_cast<std::int32_t>(control)) + " = " +
                                std::to_string(value) + (flags == kControlAutomatic ? " auto" : ""));
        return kOk;
    }
    DeviceResult set(VideoProcessing control, std::int32_t value, std::int32_t flags) override {
        return set(static_cast<CameraControl>(static_cast<std::int32_t>(control) + 100), value, flags);
    }
    DeviceResult pins(std::vector<VideoPin>&) override { return kFailed; }
};

}  // namespace

DeviceResult listVideoInputs(std::vector<VideoInputEntry>& list) {
    // Appends, and leaves what the caller already has in the list.
    list.insert(list.end(), inputs.begin(), inputs.end());
    return inputs.empty() ? kFailed : kOk;
}

DeviceResult VideoInput::open(const VideoInputEntry&, std::shared_ptr<VideoInput>& input) {
    input = std::make_shared<Input>();
    return kOk;
}

}  // namespace platform
