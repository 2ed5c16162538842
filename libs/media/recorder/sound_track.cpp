#include "media/recorder/sound_track.h"

#include <algorithm>
#include <cstring>
#include <vector>

extern "C" {
#include <libavcodec/avcodec.h>
#include <libavutil/channel_layout.h>
#include <libavutil/frame.h>
}

#include "foundation/log.h"
#include "media/frame_util.h"

namespace media {
namespace {

AVSampleFormat sampleFormat(const platform::AudioFormat& format) {
    if (format.samples == platform::AudioFormat::Samples::Float)
        return format.bits == 32 ? AV_SAMPLE_FMT_FLT : AV_SAMPLE_FMT_NONE;
    switch (format.bits) {
        case 16:
            return AV_SAMPLE_FMT_S16;
        case 32:
            return AV_SAMPLE_FMT_S32;
        default:
            return AV_SAMPLE_FMT_NONE;
    }
}

}  // namespace

bool SoundTrack::canRecord(const platform::AudioFormat& format) {
    return sampleFormat(format) != AV_SAMPLE_FMT_NONE && format.rate > 0 && format.channels > 0;
}

bool SoundTrack::open(bool isMp4, const platform::AudioFormat& format) {
    constexpr int kUsualFrame = 1024;
    format_ = format;
    encoder_ = hwcodec::CreateAudioEncoder(isMp4 ? AV_CODEC_ID_AAC : AV_CODEC_ID_PCM_S16LE,
                                           {.sample_rate = format.rate,
                                            .sample_fmt = AV_SAMPLE_FMT_FLTP,
                                            .channels = 2,
                                            .bit_rate = 128'000,
                                            .profile = isMp4 ? FF_PROFILE_AAC_LOW : FF_PROFILE_UNKNOWN,
                                            .global_header = isMp4});
    if (!encoder_ || encoder_->Open() != hwcodec::result::kOk) {
        LOG_E() << "failed to open audio encoder";
        return false;
    }
    const AVCodecContext& context = *encoder_->context();
    frameSize_ = context.frame_size > 0 ? context.frame_size : kUsualFrame;
    if (context.sample_rate != format.rate) {
        LOG_W() << "audio encoder sample rate " << context.sample_rate << " (capture " << format.rate
                << ", resampled)";
    }
    stream_ = file_.muxer().AddStream(&context);
    return stream_ >= 0 &&
           resampler_.Init(
               {.sample_rate = format.rate, .sample_fmt = sampleFormat(format), .channels = format.channels},
               {.sample_rate = context.sample_rate, .sample_fmt = context.sample_fmt}) ==
               hwcodec::result::kOk;
}

void SoundTrack::add(std::span<const std::byte> sound, std::int64_t begin) {
    const auto sampleBytes = static_cast<std::size_t>(format_.frameBytes());
    while (begin > length_) {
        const std::int64_t samples = std::min<std::int64_t>(begin - length_, format_.rate);
        append(std::vector<std::byte>(static_cast<std::size_t>(samples) * sampleBytes));
    }
    const std::size_t known = static_cast<std::size_t>(length_ - begin) * sampleBytes;
    if (known < sound.size()) append(sound.subspan(known));
}

void SoundTrack::append(std::span<const std::byte> sound) {
    const auto frame = FrameUtil::NewAVFrame();
    frame->format = sampleFormat(format_);
    frame->sample_rate = format_.rate;
    frame->nb_samples = static_cast<int>(sound.size()) / format_.frameBytes();
    av_channel_layout_default(&frame->ch_layout, format_.channels);
    length_ += frame->nb_samples;
    if (av_frame_get_buffer(frame.get(), 0) < 0) {
        LOG_E() << "audio in-frame get_buffer failed";
        return;
    }
    std::memcpy(frame->data[0], sound.data(), sound.size());
    resampler_.Convert(frame.get());
    encode(frameSize_);
}

/// Encodes frames of so many samples, with 0 all that is left.
void SoundTrack::encode(int samples) {
    for (auto frame = FrameUtil::NewAVFrame(); resampler_.Pop(samples, frame.get()) == hwcodec::result::kOk;
         frame = FrameUtil::NewAVFrame()) {
        encoder_->SendFrame(frame.get());
        writePackets();
    }
}

void SoundTrack::writePackets() {
    for (auto packet = FrameUtil::NewAVPacket();
         encoder_->ReceivePacket(packet.get()) == hwcodec::result::kOk; packet = FrameUtil::NewAVPacket()) {
        packet->stream_index = stream_;
        file_.write(packet, encoder_->context()->time_base);
    }
}

void SoundTrack::finish() {
    resampler_.Convert(nullptr);
    encode(frameSize_);
    encode(0);
    encoder_->SendFrame(nullptr);
    writePackets();
}

}  // namespace media
