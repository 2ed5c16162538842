#pragma once

#include "platform/devices/audio_capture.h"
#include "platform/devices/audio_volume.h"
#include "platform/devices/device_events.h"

/// Sound by PulseAudio. Without a server all of it fails at once.
namespace platform::pulse {

std::vector<AudioEndpoint> listEndpoints(AudioSource source);
/// The default endpoint when the id is empty.
std::unique_ptr<AudioCapture> openCapture(AudioSource source, const std::string& id, AudioFailure& failure);
std::unique_ptr<AudioVolume> openVolume(const std::string& id, std::function<void()> onChange,
                                        AudioFailure& failure);

/// Null without a server.
std::unique_ptr<DeviceWatch> watchDevices(std::function<void()> onChange);
std::unique_ptr<DefaultAudioWatch> watchDefault(AudioSource source, std::function<void()> onChange);

}  // namespace platform::pulse
