/*
 * Encodes interleaved floats with one codec and puts the packets into one file. StartEncoding
 * builds a File, which joins a muxer and a sound track, and keeps it once both are open.
 * WriteSamples feeds the track, whose packets come back through writePacket to the muxer, and
 * StopEncoding finishes the track before it closes the muxer. A failure on the way doesn't end the
 * encoding; it is kept in a flag that the next successful start clears.
 */
#include "desktop/meeting/recorder/audio_encoder_ffmpeg.h"

#include <QFileInfo>
#include <functional>
#include <mutex>
#include <span>
#include <utility>

extern "C" {
#include <libavcodec/avcodec.h>
}

#include "desktop/common/log.h"
#include "media/recorder/sound_track.h"

namespace Webcam {
namespace {

using Format = AudioEncoderFFmpeg::Format;
using hwcodec::result::kOk;

// In bits per second, and passed on for each format alike. A codec that keeps to it makes about
// 720 kB a minute: 96,000 / 8 * 60.
constexpr int kBitRate = 96'000;

// Opus and Ogg both give the Opus codec. Auto must be resolved before the call, or it ends in the
// default and the start is refused.
AVCodecID codecOf(Format format) {
    switch (format) {
        case Format::Wav:
            return AV_CODEC_ID_PCM_S16LE;
        case Format::Mp3:
            return AV_CODEC_ID_MP3;
        case Format::Aac:
            return AV_CODEC_ID_AAC;
        case Format::Opus:
        case Format::Ogg:
            return AV_CODEC_ID_OPUS;
        case Format::Flac:
            return AV_CODEC_ID_FLAC;
        default:
            return AV_CODEC_ID_NONE;
    }
}

}  // namespace

/// All that one file needs, from its start to its stop.
struct AudioEncoderFFmpeg::File {
    explicit File(media::SoundTrack::Write write) : track(std::move(write)) {}
    [[nodiscard]] bool open(const QString& path, const media::SoundTrack::Codec& codec);

    // The sample type is fixed; StartEncoding fills in channels and rate, which must be done
    // before open() passes this to the track.
    platform::AudioFormat input{.samples = platform::AudioFormat::Samples::Float, .bits = 32};
    // Declared before the track that is opened on it, and so destroyed after it.
    hwcodec::Muxer muxer;
    media::SoundTrack track;
    std::size_t framesSinceFlush = 0;
};

// The order counts: the track needs an open muxer, and the header describes the track's stream, so
// it is written last. After a failure the caller drops the whole File.
bool AudioEncoderFFmpeg::File::open(const QString& path, const media::SoundTrack::Codec& codec) {
    if (muxer.Open(path.toStdString()) != kOk) {
        LOG_E() << "Failed to open muxer: " << path;
        return false;
    }
    if (!track.open(muxer, codec, input)) return false;
    if (muxer.WriteHeader() != kOk) {
        LOG_E() << "Failed to write header";
        return false;
    }
    return true;
}

AudioEncoderFFmpeg::AudioEncoderFFmpeg() {
    // FFmpeg keeps the level in a plain variable, which the threads of running encoders read.
    static std::once_flag quieted;
    std::call_once(quieted, av_log_set_level, AV_LOG_WARNING);
}

AudioEncoderFFmpeg::~AudioEncoderFFmpeg() {
    StopEncoding();
}

Format AudioEncoderFFmpeg::DetectFormatFromExtension(const QString& path) {
    static constexpr std::pair<const char*, Format> kSuffixes[] = {
        {"wav", Format::Wav},   {"mp3", Format::Mp3},   {"m4a", Format::Aac}, {"aac", Format::Aac},
        {"opus", Format::Opus}, {"flac", Format::Flac}, {"ogg", Format::Ogg}};
    // Only what follows the last dot counts, without regard to case: "Talk.v2.MP3" gives "mp3". A
    // name without a dot gives an empty suffix and ends as WAV.
    const QString suffix = QFileInfo(path).suffix().toLower();
    for (const auto& [known, format] : kSuffixes) {
        if (suffix == known) return format;
    }
    LOG_W() << "Unknown extension '" << suffix << "', defaulting to WAV format";
    return Format::Wav;
}

bool AudioEncoderFFmpeg::StartEncoding(const QString& path, Format format, int outputSampleRate,
                                       int outputChannels, int inputSampleRate, int inputChannels) {
    if (encoding_) {
        LOG_W() << "Already encoding";
        return false;
    }
    const QString slashed = QString(path).replace('\\', '/');
    if (inputSampleRate <= 0) inputSampleRate = outputSampleRate;
    if (inputChannels <= 0) inputChannels = outputChannels;
    // Cleared before the steps that can fail, while the error flag is cleared only after them.
    // After a failed start the count is 0, but the flag still tells of the file before.
    bytesWritten_ = 0;
    if (format == Format::Auto) format = DetectFormatFromExtension(slashed);
    const AVCodecID codec = codecOf(format);
    if (codec == AV_CODEC_ID_NONE) {
        LOG_E() << "Unsupported format: " << static_cast<int>(format);
        return false;
    }
    LOG_I() << "Initializing encoder: file=" << slashed << ", format=" << static_cast<int>(format)
            << ", output SR=" << outputSampleRate << "Hz, output CH=" << outputChannels
            << ", input SR=" << inputSampleRate << "Hz, input CH=" << inputChannels;

    // Stays local until it is fully open, so a failure leaves the encoder stopped and ready for
    // another start. The callback reaches the muxer through file_, which must therefore be set
    // before the first samples are appended.
    auto file = std::make_unique<File>(std::bind_front(&AudioEncoderFFmpeg::writePacket, this));
    file->input.channels = inputChannels;
    file->input.rate = inputSampleRate;
    if (!file->open(slashed,
                    {.id = codec, .rate = outputSampleRate, .channels = outputChannels, .bitRate = kBitRate}))
        return false;
    file_ = std::move(file);
    writeError_ = false;
    encoding_ = true;
    const AVCodecContext& context = file_->track.encoder();
    LOG_I() << "Started encoding: " << slashed << ", enc SR=" << context.sample_rate
            << "Hz, enc CH=" << context.ch_layout.nb_channels << ", frame_size=" << context.frame_size;
    return true;
}

void AudioEncoderFFmpeg::WriteSamples(const float* samples, std::size_t frameCount) {
    if (!encoding_ || !samples || frameCount == 0) return;
    const platform::AudioFormat& input = file_->input;
    // The count is in frames, the span in floats: 480 stereo frames are 960 floats, or 3840 bytes.
    file_->track.append(
        std::as_bytes(std::span(samples, frameCount * static_cast<std::size_t>(input.channels))));
    check(file_->track.isWhole());

    file_->framesSinceFlush += frameCount;
    // With 48,000 frames a second and blocks of 480, each hundredth block flushes. Frames beyond
    // the second aren't carried over, as the count starts again at 0.
    if (file_->framesSinceFlush >= static_cast<std::size_t>(input.rate)) {
        file_->framesSinceFlush = 0;
        check(file_->muxer.Flush() == kOk);
    }
}

void AudioEncoderFFmpeg::StopEncoding() {
    // The exchange lets one call do the work; a further one, such as the destructor's after an
    // explicit stop, finds false and returns.
    if (!encoding_.exchange(false)) return;
    // Packets that come out here still pass through writePacket, so the muxer must be open and
    // file_ set until this is done.
    file_->track.finish();
    check(file_->track.isWhole());
    check(file_->muxer.Close() == kOk);
    file_.reset();
    LOG_I() << "Encoding stopped, bytes written: " << bytesWritten_;
}

// A packet that the muxer refuses isn't counted and sets the error flag; the next ones are still
// tried.
void AudioEncoderFFmpeg::writePacket(const std::shared_ptr<AVPacket>& packet, AVRational timeBase) {
    const auto size = static_cast<std::uint64_t>(packet->size);  // The muxer empties the packet.
    const bool written = file_->muxer.WritePacket(packet.get(), timeBase) == kOk;
    if (written) bytesWritten_ += size;
    check(written);
}

// Works in one direction: a later success doesn't clear an earlier failure.
void AudioEncoderFFmpeg::check(bool succeeded) {
    if (!succeeded) writeError_ = true;
}

}  // namespace Webcam
