/*
 * Brings three kinds of video source into one list and sends each request to the code for its
 * kind. An entry's own strings tell the kind: a real camera has equal display name and reference,
 * and other entries go to the simulated side. Streams are chosen later than inputs, because
 * AnyStream learns the device's name and path only in configure. It searches the list anew for
 * them and forwards the later calls to the stream it found.
 */
#include "platform/linux/devices/v4l2/video.h"

#include <cstring>

#include "platform/devices/simulated_camera.h"
#include "platform/simulated/devices/filter_input.h"
#include "platform/simulated/devices/simulated_video.h"

/// Real cameras, simulated ones and source filters side by side.
namespace platform {
namespace {

constexpr std::string_view kMonikerPrefix = "@device:pnp:";

/// A real camera's entry is opened by its display name, since its node may change.
bool isReal(const VideoInputEntry& input) {
    // Holds for the entries that listVideoInputs makes from USB cameras. An entry without a
    // display name isn't equal to any reference.
    return input.displayName == input.reference;
}

/// A device's path is its display name without what names the kind of moniker.
std::string pathOf(const std::string& displayName) {
    // "@device:pnp:abc" becomes "abc", while a real camera's name has no such prefix and stays
    // whole. createStream compares in this form, so listVideoStreamDevices has to give out the
    // same.
    return displayName.starts_with(kMonikerPrefix) ? displayName.substr(kMonikerPrefix.size()) : displayName;
}

std::vector<VideoInputEntry> listFamily() {
    std::vector<VideoInputEntry> inputs;
    listVideoInputs(inputs);
    std::erase_if(inputs, [](const VideoInputEntry& input) {
        // Both names are checked here because the callers dereference them without asking. The
        // family's name may stand anywhere in the friendly name, in upper or lower case.
        return !input.displayName || !input.friendlyName ||
               !::strcasestr(input.friendlyName->c_str(), kFamilyName);
    });
    return inputs;
}

std::unique_ptr<VideoStream> createStream(const std::string& name, const std::string& path) {
    if (name.empty() || path.empty()) return nullptr;
    for (const VideoInputEntry& input : listFamily()) {
        // Name and path must both match exactly, so two cameras of the same model are told apart
        // by their path.
        if (input.friendlyName != name || pathOf(*input.displayName) != path) continue;
        // A filter gets the first chance. Null means that the entry isn't one it can stream, and
        // the choice falls to the camera kinds.
        if (auto stream = simulated::createFilterStream(input)) return stream;
        return isReal(input) ? v4l2::createStream(input) : simulated::createCameraStream(input);
    }
    return nullptr;
}

/// The configuration names the device, and the device's kind decides who streams.
class AnyStream final : public VideoStream {
public:
    bool configure(VideoStreamConfig& config, OnSample onSample, OnLost onLost) override {
        // The old stream goes first. A real one closes its camera when destroyed, which would
        // otherwise still be open while the new one is made.
        stream_.reset();
        stream_ = createStream(config.name, config.path);
        return stream_ && stream_->configure(config, std::move(onSample), std::move(onLost));
    }
    bool connect() override { return stream_ && stream_->connect(); }
    VideoStreamStart start() override { return stream_ ? stream_->start() : VideoStreamStart::Error; }
    void stop() override {
        if (stream_) stream_->stop();
    }

private:
    std::unique_ptr<VideoStream> stream_;
};

}  // namespace

bool isSimulatedCamera(std::string_view displayName) {
    return displayName.starts_with(kMonikerPrefix);  // Linux has no monikers: a real camera is named without.
}

DeviceResult listVideoInputs(std::vector<VideoInputEntry>& inputs) {
    // Entries that the caller already had are kept and don't count as success: kOk needs at least
    // one new entry.
    const std::size_t before = inputs.size();
    for (const v4l2::UsbCamera& camera : v4l2::listUsbCameras()) {
        inputs.push_back({.friendlyName = camera.name,
                          .displayName = camera.displayName,
                          .reference = camera.displayName});
    }
    simulated::listCameraInputs(inputs);
    simulated::listFilterInputs(inputs);
    return inputs.size() > before ? device_result::kOk : device_result::kFailed;
}

DeviceResult VideoInput::open(const VideoInputEntry& entry, std::shared_ptr<VideoInput>& input) {
    if (!isReal(entry)) return simulated::openCameraInput(entry, input);
    // Looked up at each opening, so a camera that was plugged in again is found under its new
    // node, and one that is gone gives kNotWorking.
    const auto camera = v4l2::findUsbCamera(entry.reference);
    return camera ? v4l2::openInput(*camera, input) : device_result::kNotWorking;
}

std::vector<VideoStreamDevice> listVideoStreamDevices() {
    std::vector<VideoStreamDevice> devices;
    for (const VideoInputEntry& input : listFamily())
        devices.push_back({.name = *input.friendlyName, .path = pathOf(*input.displayName)});
    return devices;
}

std::unique_ptr<VideoStream> VideoStream::create() {
    return std::make_unique<AnyStream>();
}

}  // namespace platform
