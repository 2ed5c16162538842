#pragma once

#include <cstddef>
#include <cstdint>
#include <span>

#include "media/result.h"
#include "platform/devices/audio_endpoint.h"

struct AVAudioFifo;
struct AVFrame;
struct SwrContext;

namespace hwcodec {

/// Samples in FFmpeg's terms.
struct AudioFormat {
    int sample_rate = 48000;
    int sample_fmt = 8;  ///< AVSampleFormat; planar float.
    int channels = 2;
    std::uint64_t channel_mask = 0;  ///< 0: the usual layout of that many channels.

    /// What a device delivers. Only floats of 32 bits and integers of 16 or 32 are valid.
    static AudioFormat Of(const platform::AudioFormat& captured);
    bool IsValid() const;
    /// 0 when there is no usual layout.
    std::uint64_t ChannelMask() const;
};

/// Brings captured sound into an encoder's format and cuts it into the encoder's frames. One thread at a time
/// uses it: Init, then for all that is captured Convert and Pop until kTryAgain.
class AudioResampler {
public:
    AudioResampler() = default;
    ~AudioResampler() { Close(); }
    AudioResampler(const AudioResampler&) = delete;
    AudioResampler& operator=(const AudioResampler&) = delete;

    int Init(const AudioFormat& input, const AudioFormat& output);
    /// Takes interleaved samples.
    int Convert(std::span<const std::byte> samples);
    /// Takes the samples of a frame; null gets out what the resampler still holds back.
    int Convert(const AVFrame* frame);
    /// Fills an empty frame with `count` samples, or with all that wait when it isn't above 0. The frame's
    /// pts counts the samples handed out before it.
    int Pop(int count, AVFrame* frame);
    int Size() const;
    void Close();

private:
    int ConvertInto(const std::uint8_t** planes, int received);

    SwrContext* resampler_ = nullptr;
    AVAudioFifo* fifo_ = nullptr;
    AudioFormat input_;
    AudioFormat output_;
    std::int64_t nextPts_ = 0;
};

}  // namespace hwcodec
