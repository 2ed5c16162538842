#pragma once

#include <string>
#include <vector>

#include "media/microphone_capture.h"
#include "platform/devices/audio_endpoint.h"

namespace Webcam {

/// The microphones that are plugged in, in the system's order; none when they can't be listed.
[[nodiscard]] std::vector<platform::AudioEndpoint> GetMicrophoneDevices();

/// The id under which the selected microphone is to be opened: that of the device with its id, else with its
/// name, else with a name that holds its name or is held by it. Empty for the system's default.
[[nodiscard]] std::string GetSelectedMicDeviceId(const media::AudioInputDeviceInfo& selected,
                                                 const std::vector<platform::AudioEndpoint>& devices);

}  // namespace Webcam
