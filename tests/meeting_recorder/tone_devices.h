#pragma once

#include <atomic>

#include "desktop/meeting/recorder/speaker_audio_capture.h"
#include "foundation/stopwatch.h"
#include "sound.h"

/// A device that delivers an endless tone as 32-bit floats, as fast as the platform's clock runs.
class ToneDevice : public platform::AudioCapture {
public:
    ToneDevice(const platform::AudioFormat& format, double hertz) : format_(format), hertz_(hertz) {}

    const platform::AudioFormat& format() const override { return format_; }

    Read read(platform::AudioPacket& packet, std::chrono::milliseconds) override {
        const std::int64_t due = opened_.elapsed() * format_.rate / std::chrono::seconds(1);
        const int frames = format_.rate / 100;
        if (due - delivered_ < frames) return Read::Nothing;
        samples_.clear();
        for (int frame = 0; frame < frames; ++frame, ++delivered_)
            samples_.insert(samples_.end(), format_.channels, toneSample(hertz_, delivered_, format_.rate));
        packet = {.data = std::as_bytes(std::span(samples_)), .frames = frames};
        return Read::Samples;
    }

private:
    const platform::AudioFormat format_;
    const double hertz_;
    const Stopwatch opened_;
    std::int64_t delivered_ = 0;
    Sound samples_;
};

/// A loudspeaker and a microphone, each with its tone. One without a format doesn't open.
struct ToneDevices {
    static constexpr double kSpeakerHertz = 500;
    static constexpr double kMicHertz = 1300;

    static platform::AudioFormat floats(int rate, int channels) {
        return {
            .samples = platform::AudioFormat::Samples::Float, .bits = 32, .channels = channels, .rate = rate};
    }

    Webcam::OpenAudioStream opener() {
        return [this](platform::AudioSource source, const std::string& id, platform::AudioFailure&) {
            const bool isSpeaker = source == platform::AudioSource::Loudspeaker;
            if (!isSpeaker) micId = id;
            const auto& format = isSpeaker ? speaker : mic;
            return format ? std::make_unique<ToneDevice>(*format, isSpeaker ? kSpeakerHertz : kMicHertz)
                          : nullptr;
        };
    }

    std::optional<platform::AudioFormat> speaker = floats(44100, 2);
    std::optional<platform::AudioFormat> mic = floats(48000, 1);
    std::string micId;  ///< Under which the microphone was opened last.
};
