#pragma once

#include <cstddef>
#include <cstdint>
#include <functional>
#include <memory>
#include <span>
#include <utility>

#include "media/audio_resampler.h"
#include "media/encoder.h"
#include "media/muxer.h"

namespace media {

/// Sound on its way into a file: resampled, cut into the codec's frames and encoded.
class SoundTrack {
public:
    struct Codec {
        int id = 0;  ///< AVCodecID.
        int rate = 0;
        int channels = 2;
        std::int64_t bitRate = 0;
        bool globalHeader = false;
    };
    /// Takes a packet for the file. Its times are in `timeBase`.
    using Write = std::function<void(std::shared_ptr<AVPacket> packet, AVRational timeBase)>;

    static bool canRecord(const platform::AudioFormat& format);

    explicit SoundTrack(Write write) : write_(std::move(write)) {}

    /// Adds the stream to the file; false when that doesn't take it, or there is no encoder for it.
    bool open(hwcodec::Muxer& file, const Codec& codec, const platform::AudioFormat& format);
    /// Sound that follows what came before.
    void append(std::span<const std::byte> sound);
    /// Sound that begins at a time of the recording, counted in samples at the microphone's rate. Before it
    /// comes silence where something is missing. What would lie before the end of the track is left out.
    void add(std::span<const std::byte> sound, std::int64_t begin);
    /// Encodes what waits.
    void finish();
    /// As the codec was opened.
    const AVCodecContext& encoder() const { return *encoder_->context(); }
    /// Whether all sound became packets until now.
    bool isWhole() const { return whole_; }

private:
    void encode(int samples);
    void writePackets();
    bool check(int answer);

    const Write write_;
    platform::AudioFormat format_;
    int stream_ = -1;
    int frameSize_ = 0;
    std::int64_t length_ = 0;
    bool whole_ = true;
    std::unique_ptr<hwcodec::FfEncoder> encoder_;
    hwcodec::AudioResampler resampler_;
};

}  // namespace media
