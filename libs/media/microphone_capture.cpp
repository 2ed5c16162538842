/*
 * Lists the microphones and records one of them on a thread that runs for as long as its
 * MicrophoneCapture exists. run() opens the device and reads packets in a loop; recordable() turns
 * each into samples of at most two channels, and these go to onSound with the format that
 * recorded() made from the device's own. Silent, unchanged and mixed packets must therefore all
 * fit that one format. The buffer for changed samples belongs to run() and is filled anew by later
 * packets, so a receiver that needs the samples longer has to copy them.
 */
#include "media/microphone_capture.h"

#include <algorithm>
#include <cstdint>
#include <cstring>
#include <optional>
#include <utility>

#include "foundation/log.h"
#include "platform/system/thread_name.h"

namespace media {
namespace {

using platform::AudioCapture;
using platform::AudioFormat;
using platform::AudioPacket;
using namespace std::chrono_literals;

// downmix() writes exactly two sides per frame, so this can't be raised on its own.
constexpr int kMostChannels = 2;

// Only the channel count changes: six channels become two, one stays one, and rate and sample type
// are kept.
AudioFormat recorded(AudioFormat format) {
    format.channels = std::min(format.channels, kMostChannels);
    return format;
}

std::string describe(const AudioFormat& format) {
    return std::string(format.samples == AudioFormat::Samples::Float ? "float" : "integer") +
           " channels=" + std::to_string(format.channels) + " sampleRate=" + std::to_string(format.rate) +
           " bits=" + std::to_string(format.bits) + " blockAlign=" + std::to_string(format.frameBytes());
}

// Needs at least two channels, or the right side would divide by a count of 0. With six, the left
// is the mean of channels 0, 2 and 4; with three, the right is channel 1 alone. Sum is wider than
// Sample so that adding up loud channels can't overflow.
template <class Sample, class Sum>
void downmix(const AudioPacket& packet, int channels, std::vector<std::byte>& stereo) {
    const auto* in = reinterpret_cast<const Sample*>(packet.data.data());
    auto* out = reinterpret_cast<Sample*>(stereo.data());
    for (int frame = 0; frame < packet.frames; ++frame, in += channels) {
        for (int side = 0; side < 2; ++side) {
            Sum sum = 0;
            int count = 0;
            for (int channel = side; channel < channels; channel += 2, ++count)
                sum += static_cast<Sum>(in[channel]);
            *out++ = static_cast<Sample>(sum / count);
        }
    }
}

/// The samples of a packet as they are recorded, in `changed` where those aren't the packet's own. Nothing
/// for a format that can't be mixed down.
std::optional<std::span<const std::byte>> recordable(const AudioPacket& packet, const AudioFormat& offered,
                                                     std::vector<std::byte>& changed) {
    // Comes before the format is looked at, so a silent packet passes even where the format can't
    // be mixed. Zero bytes are silence for floats and signed integers alike.
    if (packet.silent) {
        changed.assign(static_cast<std::size_t>(packet.frames) * recorded(offered).frameBytes(), std::byte{});
        return changed;
    }
    // No copy is made here, and the sample type doesn't matter.
    if (offered.channels <= kMostChannels) return packet.data;
    if (!DownmixToStereo(packet, offered, changed)) return std::nullopt;
    return changed;
}

}  // namespace

std::vector<AudioInputDeviceInfo> GetAudioInputDevices() {
    std::vector<platform::AudioEndpoint> endpoints;
    const auto listed = platform::listAudioEndpoints(platform::AudioSource::Microphone, endpoints);
    if (listed < 0) LOG_V() << "WasapiMic: Failed to enumerate capture endpoints, hr=" << listed;
    std::vector<AudioInputDeviceInfo> devices;
    for (const platform::AudioEndpoint& endpoint : endpoints) {
        // The index is the number of devices listed before, which is also the position in the
        // result.
        AudioInputDeviceInfo device{
            .id = endpoint.id, .index = static_cast<int>(devices.size()), .camera = endpoint.camera};
        if (endpoint.friendlyName) device.name = *endpoint.friendlyName;
        if (device.name.empty()) device.name = "Microphone " + std::to_string(device.index);
        if (endpoint.format) device.format = recorded(*endpoint.format);
        LOG_I() << "WasapiMic device: " << device.name << " id=" << device.id << " " << device.format.rate
                << "Hz " << device.format.channels << "ch";
        devices.push_back(std::move(device));
    }
    return devices;
}

bool DownmixToStereo(const AudioPacket& packet, const AudioFormat& format, std::vector<std::byte>& stereo) {
    // Counted in bytes: 480 frames of 16 bits take 480 * 2 * 16 / 8 = 1920.
    stereo.resize(static_cast<std::size_t>(packet.frames * kMostChannels * format.bits / 8));
    if (format.samples == AudioFormat::Samples::Float && format.bits == 32) {
        downmix<float, double>(packet, format.channels, stereo);
    } else if (format.samples == AudioFormat::Samples::Integer && format.bits == 16) {
        downmix<std::int16_t, std::int64_t>(packet, format.channels, stereo);
    } else if (format.samples == AudioFormat::Samples::Integer && format.bits == 32) {
        downmix<std::int32_t, std::int64_t>(packet, format.channels, stereo);
    } else {
        return false;
    }
    return true;
}

// The thread is the last member: it starts when the others are ready, and it is stopped and joined
// before they are destroyed.
MicrophoneCapture::MicrophoneCapture(AudioInputDeviceInfo device, Callbacks callbacks)
    : device_(std::move(device)),
      callbacks_(std::move(callbacks)),
      thread_([this](std::stop_token stop) { run(std::move(stop)); }) {}

void MicrophoneCapture::run(std::stop_token stop) {
    platform::nameThisThread("microphone");
    const bool isDefault = device_.name == AudioInputDeviceInfo::kNone;
    if (isDefault) LOG_I() << "WasapiMic: using default device";
    platform::AudioFailure failure;
    const auto capture = AudioCapture::open(platform::AudioSource::Microphone,
                                            isDefault ? std::string() : device_.id, failure);
    if (!capture) {
        LOG_V() << "WasapiMic: " << failure.step << " failed, hr=" << failure.result;
        callbacks_.onFailed();
        return;
    }
    const AudioFormat offered = capture->format();
    const AudioFormat format = recorded(offered);
    LOG_I() << "WasapiMic: capture started " << describe(offered);

    std::vector<std::byte> changed;
    AudioPacket packet;
    auto read = AudioCapture::Read::Nothing;
    // A stop is noticed between two reads. A failed read ends the loop without onFailed.
    while (!stop.stop_requested() && (read = capture->read(packet, 50ms)) != AudioCapture::Read::Failed) {
        if (read == AudioCapture::Read::Nothing) continue;
        const auto samples = recordable(packet, offered, changed);
        if (!samples) {
            LOG_V() << "WasapiMic: unsupported downmix format, " << describe(offered);
            callbacks_.onFailed();
            return;
        }
        // The stop may have been requested while the read was waiting.
        if (!stop.stop_requested()) callbacks_.onSound(*samples, format);
    }
    LOG_I() << "WasapiMic: capture thread exited";
}

}  // namespace media
