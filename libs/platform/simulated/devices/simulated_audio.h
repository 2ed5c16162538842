#pragma once

#include "platform/devices/audio_capture.h"
#include "platform/devices/audio_volume.h"

/// The microphones of simulated cameras as sound endpoints. What is special about their sound stands in
/// facts.json: "microphone": {"channels": 6, "bits": 24, "float": false, "silent": true}.
namespace platform::simulated {

bool isMicrophone(const std::string& id);
std::vector<AudioEndpoint> listMicrophones();
std::unique_ptr<AudioCapture> openMicrophone(const std::string& id, AudioFailure& failure);
std::unique_ptr<AudioVolume> openVolume(const std::string& id, std::function<void()> onChange,
                                        AudioFailure& failure);

}  // namespace platform::simulated
