#include "platform/linux/devices/pulse_audio.h"
#include "platform/simulated/devices/simulated_audio.h"

/// Real endpoints and those of simulated cameras side by side.
namespace platform {

DeviceResult listAudioEndpoints(AudioSource source, std::vector<AudioEndpoint>& endpoints) {
    const auto append = [&](std::vector<AudioEndpoint> more) {
        endpoints.insert(endpoints.end(), std::make_move_iterator(more.begin()),
                         std::make_move_iterator(more.end()));
    };
    append(pulse::listEndpoints(source));
    if (source == AudioSource::Microphone) append(simulated::listMicrophones());
    return device_result::kOk;
}

std::unique_ptr<AudioCapture> AudioCapture::open(AudioSource source, const std::string& id,
                                                 AudioFailure& failure) {
    if (simulated::isMicrophone(id)) return simulated::openMicrophone(id, failure);
    auto capture = pulse::openCapture(source, id, failure);
    if (capture || !id.empty() || source != AudioSource::Microphone) return capture;
    // Without a real microphone a camera's is the default.
    const auto microphones = simulated::listMicrophones();
    return microphones.empty() ? nullptr : simulated::openMicrophone(microphones.front().id, failure);
}

std::unique_ptr<AudioVolume> AudioVolume::open(const std::string& id, std::function<void()> onChange,
                                               AudioFailure& failure) {
    return simulated::isMicrophone(id) ? simulated::openVolume(id, std::move(onChange), failure)
                                       : pulse::openVolume(id, std::move(onChange), failure);
}

std::unique_ptr<DefaultAudioWatch> DefaultAudioWatch::create(AudioSource source,
                                                             std::function<void()> onChange) {
    return pulse::watchDefault(source, std::move(onChange));
}

}  // namespace platform
