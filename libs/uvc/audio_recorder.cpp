#include "uvc/audio_recorder.h"

#include <algorithm>
#include <chrono>
#include <cstring>
#include <string_view>
#include <utility>

#include "foundation/log.h"
#include "foundation/text.h"
#include "platform/system/thread_name.h"

namespace uvc {
namespace {

using namespace std::chrono_literals;

constexpr int kRate = 48000;

std::unique_ptr<platform::AudioCapture> openMicrophone() {
    constexpr std::string_view kBrand = "Korvel";
    std::vector<platform::AudioEndpoint> endpoints;
    platform::listAudioEndpoints(platform::AudioSource::Microphone, endpoints);
    if (endpoints.empty()) {
        LOG_E() << "can not find audio_in device ";
        return nullptr;
    }
    const auto endpoint = std::ranges::find_if(endpoints, [&](const platform::AudioEndpoint& candidate) {
        return candidate.friendlyName && candidate.friendlyName->find(kBrand) != std::string::npos;
    });
    if (endpoint == endpoints.end()) {
        LOG_E() << "can not find audio_in current device,device name: ";
        return nullptr;
    }
    platform::AudioFailure failure;
    auto microphone = platform::AudioCapture::open(platform::AudioSource::Microphone, endpoint->id, failure);
    if (!microphone) {
        LOG_E() << "open device failed: " << failure.step << ", hr: " << failure.result;
        return nullptr;
    }
    const auto& format = microphone->format();
    LOG_I() << "Sample Param Channel: " << format.channels << " Sample rate: " << format.rate
            << "Hz Sample size: " << format.bits;
    if (format.rate == kRate) return microphone;
    LOG_E() << "open device failed: the microphone doesn't run at " << kRate << "Hz";
    return nullptr;
}

std::int16_t readSample(const std::byte* sample, const platform::AudioFormat& format) {
    if (format.samples == platform::AudioFormat::Samples::Float) {
        float value = 0;
        std::memcpy(&value, sample, sizeof value);
        return static_cast<std::int16_t>(std::clamp(value, -1.0F, 1.0F) * 32767);
    }
    std::int16_t value = 0;  // The highest 16 bits of a longer number.
    std::memcpy(&value, sample + format.bits / 8 - sizeof value, sizeof value);
    return value;
}

}  // namespace

std::unique_ptr<AudioRecorder> AudioRecorder::start(const std::string& file) {
    auto microphone = openMicrophone();
    if (!microphone) {
        LOG_I() << "open audio device failed";
        return nullptr;
    }
    std::ofstream stream(text::pathFromUtf8(file), std::ios::binary);
    if (!stream) {
        LOG_E() << "out file open failed, error:" << file;
        return nullptr;
    }
    return std::unique_ptr<AudioRecorder>(new AudioRecorder(std::move(microphone), std::move(stream)));
}

AudioRecorder::AudioRecorder(std::unique_ptr<platform::AudioCapture> microphone, std::ofstream file)
    : microphone_(std::move(microphone)), file_(std::move(file)) {
    second_.reserve(kRate);
    worker_ = std::jthread([this](const std::stop_token& stop) { run(stop); });
}

void AudioRecorder::run(const std::stop_token& stop) {
    platform::nameThisThread("audio recorder");
    using Read = platform::AudioCapture::Read;
    platform::AudioPacket packet;
    while (!stop.stop_requested()) {
        const Read read = microphone_->read(packet, 100ms);
        if (read == Read::Nothing) continue;
        if (read == Read::Failed || !write(packet)) {
            LOG_E() << "audio record ended: "
                    << (read == Read::Failed ? "the microphone is gone" : "write failed");
            return;
        }
    }
}

/// A second goes into the file when it is full; what has begun when the recording ends is dropped.
bool AudioRecorder::write(const platform::AudioPacket& packet) {
    const auto& format = microphone_->format();
    for (int frame = 0; frame < packet.frames; ++frame) {
        const std::byte* samples = packet.data.data() + frame * format.frameBytes();
        int sum = 0;
        for (int channel = 0; channel < format.channels && !packet.silent; ++channel) {
            sum += readSample(samples + channel * format.bits / 8, format);
        }
        second_.push_back(static_cast<std::int16_t>(sum / format.channels));
        if (second_.size() < kRate) continue;
        const auto bytes = std::as_bytes(std::span(second_));
        if (!file_.write(reinterpret_cast<const char*>(bytes.data()),
                         static_cast<std::streamsize>(bytes.size()))) {
            return false;
        }
        second_.clear();
    }
    return true;
}

}  // namespace uvc
