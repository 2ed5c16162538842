/*
 * Lists the active microphones and finds the id under which a chosen one is to be opened.
 * GetSelectedMicDeviceId() searches a list such as GetMicrophoneDevices() returns, from the
 * strictest match to the loosest, and the first hit in list order wins. No choice and no match
 * both give an empty id.
 */
#include "desktop/meeting/recorder/capture_devices.h"

#include <QString>
#include <algorithm>

#include "desktop/common/log.h"

namespace Webcam {
namespace {

using platform::AudioEndpoint;

std::string nameOf(const AudioEndpoint& device) {
    return device.friendlyName.value_or("");
}

// Ignores case and works both ways: "Headset" resembles "USB Headset" and the reverse. A nameless
// device is refused first, since an empty string is contained in every name.
bool resembles(const AudioEndpoint& device, const std::string& selectedName) {
    const auto name = QString::fromStdString(nameOf(device));
    const auto selected = QString::fromStdString(selectedName);
    return !name.isEmpty() &&
           (name.contains(selected, Qt::CaseInsensitive) || selected.contains(name, Qt::CaseInsensitive));
}

}  // namespace

std::vector<AudioEndpoint> GetMicrophoneDevices() {
    std::vector<AudioEndpoint> devices;
    const auto result = platform::listAudioEndpoints(platform::AudioSource::Microphone, devices);
    if (result < 0) {
        LOG_E() << "Failed to enumerate audio endpoints, hr=" << result;
        return {};
    }
    LOG_I() << "Found " << devices.size() << " active microphone devices";
    for (const AudioEndpoint& device : devices) {
        // The fallback of 2 channels at 48000 Hz is for the log line only; the returned device
        // keeps its missing format.
        const auto format = device.format.value_or(platform::AudioFormat{.channels = 2, .rate = 48000});
        LOG_I() << "microphone device: " << nameOf(device) << ", SR=" << format.rate
                << "Hz, CH=" << format.channels;
    }
    return devices;
}

std::string GetSelectedMicDeviceId(const media::AudioInputDeviceInfo& selected,
                                   const std::vector<AudioEndpoint>& devices) {
    if (selected.name.empty() || selected.id.empty() || selected.id == media::AudioInputDeviceInfo::kNone) {
        LOG_I() << "No mic device selected, using default (system mic)";
        return {};
    }
    LOG_I() << "Looking for mic device: " << selected.name << ", host: " << selected.id;
    auto found = std::ranges::find(devices, selected.id, &AudioEndpoint::id);
    // Names count only after the whole list was searched for the id, so a namesake earlier in the
    // list can't win.
    if (found == devices.end()) found = std::ranges::find(devices, selected.name, nameOf);
    if (found != devices.end()) {
        LOG_I() << "Found matching mic device: " << nameOf(*found) << ", ID: " << found->id;
        return found->id;
    }
    found =
        std::ranges::find_if(devices, [&](const auto& device) { return resembles(device, selected.name); });
    if (found != devices.end()) {
        LOG_I() << "Found partial matching mic device: " << nameOf(*found) << ", ID: " << found->id;
        return found->id;
    }
    LOG_W() << "Could not find matching mic device";
    return {};
}

}  // namespace Webcam
