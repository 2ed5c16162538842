#pragma once

#include <cstddef>
#include <cstdint>
#include <memory>
#include <span>

#include "media/audio_resampler.h"
#include "media/encoder.h"
#include "media/recorder/packet_writer.h"
#include "platform/devices/audio_endpoint.h"

namespace media {

/// The sound of a recording, without holes: what is missing in it is silence.
class SoundTrack {
public:
    static bool canRecord(const platform::AudioFormat& format);

    explicit SoundTrack(PacketWriter& file) : file_(file) {}

    /// Adds the stream to the file; false when there is no encoder for it.
    bool open(bool isMp4, const platform::AudioFormat& format);
    /// Sound that begins at a time of the recording, counted in samples at the microphone's rate. What would
    /// lie before the end of the track is left out.
    void add(std::span<const std::byte> sound, std::int64_t begin);
    /// Encodes what waits.
    void finish();

private:
    void append(std::span<const std::byte> sound);
    void encode(int samples);
    void writePackets();

    PacketWriter& file_;
    platform::AudioFormat format_;
    int stream_ = -1;
    int frameSize_ = 0;
    std::int64_t length_ = 0;
    std::unique_ptr<hwcodec::FfEncoder> encoder_;
    hwcodec::AudioResampler resampler_;
};

}  // namespace media
