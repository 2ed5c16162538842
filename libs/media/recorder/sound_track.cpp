/*
 * Turns microphone samples into encoded packets: a resampler brings them into the encoder's
 * format, frames are popped from it at the codec's size, and each packet goes to write_. Open has
 * to succeed first, as it creates the encoder and stream that the rest uses. Finish comes last and
 * empties both buffers. A failure after opening stops nothing; it is only remembered in whole_.
 */
#include "media/recorder/sound_track.h"

#include <algorithm>
#include <vector>

extern "C" {
#include <libavcodec/avcodec.h>
}

#include "foundation/log.h"
#include "media/frame_util.h"

namespace media {

using hwcodec::AudioFormat;
namespace result = hwcodec::result;

bool SoundTrack::canRecord(const platform::AudioFormat& format) {
    return AudioFormat::Of(format).IsValid();
}

bool SoundTrack::open(hwcodec::Muxer& file, const Codec& codec, const platform::AudioFormat& format) {
    constexpr int kUsualFrame = 1024;
    format_ = format;
    encoder_ = hwcodec::CreateAudioEncoder(
        codec.id, {.sample_rate = codec.rate,
                   .sample_fmt = AV_SAMPLE_FMT_FLTP,
                   .channels = codec.channels,
                   .bit_rate = codec.bitRate,
                   .profile = codec.id == AV_CODEC_ID_AAC ? FF_PROFILE_AAC_LOW : FF_PROFILE_UNKNOWN,
                   .global_header = codec.globalHeader});
    if (!encoder_) {
        LOG_E() << "Failed to create audio encoder, codec_id=" << codec.id;
        return false;
    }
    if (encoder_->Open() != result::kOk) {
        LOG_E() << "Failed to open audio encoder, codec_id=" << codec.id;
        return false;
    }
    const AVCodecContext& context = *encoder_->context();
    // Codecs such as PCM take frames of any length and report 0; they get 1024 samples at a time.
    frameSize_ = context.frame_size > 0 ? context.frame_size : kUsualFrame;
    if (context.sample_rate != format.rate) {
        LOG_I() << "audio encoder sample rate " << context.sample_rate << " (capture " << format.rate
                << ", resampled)";
    }
    stream_ = file.AddStream(&context);
    if (stream_ < 0) {
        LOG_E() << "Failed to add audio stream, ret=" << stream_;
        return false;
    }
    // The target comes from the opened encoder rather than from the codec's settings, so the
    // frames fit what it really takes.
    if (resampler_.Init(AudioFormat::Of(format), {.sample_rate = context.sample_rate,
                                                  .sample_fmt = context.sample_fmt,
                                                  .channels = context.ch_layout.nb_channels}) !=
        result::kOk) {
        LOG_E() << "Failed to init audio resampler";
        return false;
    }
    return true;
}

void SoundTrack::append(std::span<const std::byte> sound) {
    // Counted at the microphone's rate, before resampling, and even if the conversion fails, so
    // later sound keeps its place.
    length_ += static_cast<std::int64_t>(sound.size()) / format_.frameBytes();
    check(resampler_.Convert(sound));
    encode(frameSize_);
}

void SoundTrack::add(std::span<const std::byte> sound, std::int64_t begin) {
    const auto sampleBytes = static_cast<std::size_t>(format_.frameBytes());
    while (begin > length_) {
        // At most a second of zeros at a time, which bounds the buffer. At 48000 Hz a hole of
        // 102000 samples is filled with 48000, 48000 and 6000.
        const std::int64_t samples = std::min<std::int64_t>(begin - length_, format_.rate);
        append(std::vector<std::byte>(static_cast<std::size_t>(samples) * sampleBytes));
    }
    // Not negative, because the loop has brought length_ up to begin. With length_ 1000 and begin
    // 900, a piece of 480 samples loses its first 100.
    const std::size_t known = static_cast<std::size_t>(length_ - begin) * sampleBytes;
    if (known < sound.size()) append(sound.subspan(known));
}

/// Encodes frames of so many samples, with 0 all that is left.
void SoundTrack::encode(int samples) {
    for (auto frame = FrameUtil::NewAVFrame(); check(resampler_.Pop(samples, frame.get()));
         frame = FrameUtil::NewAVFrame()) {
        check(encoder_->SendFrame(frame.get()));
        writePackets();
    }
}

void SoundTrack::writePackets() {
    // One frame may yield no packet or several, so this asks until the encoder has none. Each gets
    // a new object, since write_ shares ownership and may keep it.
    for (auto packet = FrameUtil::NewAVPacket(); check(encoder_->ReceivePacket(packet.get()));
         packet = FrameUtil::NewAVPacket()) {
        packet->stream_index = stream_;
        write_(packet, encoder_->context()->time_base);
    }
}

/// Notes a loss. The end of what there is gives false, but is none.
bool SoundTrack::check(int answer) {
    // Once false it stays false.
    whole_ =
        whole_ && (answer == result::kOk || answer == result::kTryAgain || answer == result::kEndOfStream);
    return answer == result::kOk;
}

void SoundTrack::finish() {
    check(resampler_.Convert(nullptr));
    // Full frames go first, then the shorter rest; only then is the encoder told that the input
    // has ended, and its delayed packets are fetched.
    encode(frameSize_);
    encode(0);
    check(encoder_->SendFrame(nullptr));
    writePackets();
}

}  // namespace media
