#include "desktop/meeting/recorder/audio_encoder_ffmpeg.h"

#include <QFileInfo>
#include <utility>

extern "C" {
#include <libavcodec/avcodec.h>
}

#include "desktop/common/log.h"
#include "media/audio_resampler.h"
#include "media/encoder.h"
#include "media/frame_util.h"
#include "media/muxer.h"

namespace Webcam {
namespace {

using Format = AudioEncoderFFmpeg::Format;
using hwcodec::result::kOk;

constexpr int kBitRate = 96'000;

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
    [[nodiscard]] bool openEncoder(AVCodecID codec, int sampleRate, int channels);
    [[nodiscard]] bool openContainer(const QString& path);
    [[nodiscard]] bool openResampler(int sampleRate, int channels);
    [[nodiscard]] const AVCodecContext& context() const { return *encoder->context(); }

    std::unique_ptr<hwcodec::FfEncoder> encoder;
    hwcodec::Muxer muxer;
    hwcodec::AudioResampler resampler;
    int streamIndex = -1;
    std::size_t inputRate = 0;
    std::size_t framesSinceFlush = 0;
    const std::shared_ptr<AVFrame> input = FrameUtil::NewAVFrame();  ///< It only points at the caller's.
    const std::shared_ptr<AVFrame> output = FrameUtil::NewAVFrame();
    const std::shared_ptr<AVPacket> packet = FrameUtil::NewAVPacket();
};

bool AudioEncoderFFmpeg::File::openEncoder(AVCodecID codec, int sampleRate, int channels) {
    encoder = hwcodec::CreateAudioEncoder(
        codec, {.sample_rate = sampleRate,
                .sample_fmt = AV_SAMPLE_FMT_FLTP,
                .channels = channels,
                .bit_rate = kBitRate,
                .profile = codec == AV_CODEC_ID_AAC ? FF_PROFILE_AAC_LOW : FF_PROFILE_UNKNOWN});
    if (!encoder) {
        LOG_E() << "Failed to create audio encoder, codec_id=" << codec;
        return false;
    }
    if (encoder->Open() != kOk) {
        LOG_E() << "Failed to open audio encoder, codec_id=" << codec;
        return false;
    }
    return true;
}

bool AudioEncoderFFmpeg::File::openContainer(const QString& path) {
    if (muxer.Open(path.toStdString()) != kOk) {
        LOG_E() << "Failed to open muxer: " << path;
        return false;
    }
    streamIndex = muxer.AddStream(&context());
    if (streamIndex < 0) {
        LOG_E() << "Failed to add audio stream, ret=" << streamIndex;
        return false;
    }
    if (muxer.WriteHeader() != kOk) {
        LOG_E() << "Failed to write header";
        return false;
    }
    return true;
}

bool AudioEncoderFFmpeg::File::openResampler(int sampleRate, int channels) {
    inputRate = static_cast<std::size_t>(sampleRate);
    const int result =
        resampler.Init({.sample_rate = sampleRate, .sample_fmt = AV_SAMPLE_FMT_FLT, .channels = channels},
                       {.sample_rate = context().sample_rate,
                        .sample_fmt = context().sample_fmt,
                        .channels = context().ch_layout.nb_channels});
    if (result != kOk) LOG_E() << "Failed to init audio resampler";
    return result == kOk;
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

    auto file = std::make_unique<File>();
    if (!file->openEncoder(codec, outputSampleRate, outputChannels) || !file->openContainer(slashed) ||
        !file->openResampler(inputSampleRate, inputChannels)) {
        return false;
    }
    file_ = std::move(file);
    writeError_ = false;
    encoding_ = true;
    const AVCodecContext& context = file_->context();
    LOG_I() << "Started encoding: " << slashed << ", enc SR=" << context.sample_rate
            << "Hz, enc CH=" << context.ch_layout.nb_channels << ", frame_size=" << context.frame_size;
    return true;
}

void AudioEncoderFFmpeg::WriteSamples(const float* samples, std::size_t frameCount) {
    if (!encoding_ || !samples || frameCount == 0) return;
    file_->input->data[0] = reinterpret_cast<std::uint8_t*>(const_cast<float*>(samples));
    file_->input->nb_samples = static_cast<int>(frameCount);
    check(file_->resampler.Convert(file_->input.get()));
    encodeQueued(file_->context().frame_size);

    file_->framesSinceFlush += frameCount;
    if (file_->framesSinceFlush >= file_->inputRate) {
        file_->framesSinceFlush = 0;
        check(file_->muxer.Flush());
    }
}

void AudioEncoderFFmpeg::StopEncoding() {
    if (!encoding_.exchange(false)) return;
    check(file_->resampler.Convert(nullptr));
    encodeQueued(file_->context().frame_size);
    encodeQueued(0);
    check(file_->encoder->SendFrame(nullptr));
    DrainPackets();
    check(file_->muxer.Close());
    file_.reset();
    LOG_I() << "Encoding stopped, bytes written: " << bytesWritten_;
}

/// Encodes as many frames of this size as wait in the resampler; with 0 all that waits, as one frame.
void AudioEncoderFFmpeg::encodeQueued(int frameSize) {
    AVFrame* const frame = file_->output.get();
    int result = kOk;
    while ((result = file_->resampler.Pop(frameSize, frame)) == kOk) {
        check(file_->encoder->SendFrame(frame));
        av_frame_unref(frame);
        DrainPackets();
    }
    check(result);
}

void AudioEncoderFFmpeg::DrainPackets() {
    AVPacket* const packet = file_->packet.get();
    int result = kOk;
    while ((result = file_->encoder->ReceivePacket(packet)) == kOk) {
        packet->stream_index = file_->streamIndex;
        const auto size = static_cast<std::uint64_t>(packet->size);
        if (file_->muxer.WritePacket(packet, file_->context().time_base) == kOk) {
            bytesWritten_ += size;
        } else {
            writeError_ = true;
        }
        av_packet_unref(packet);
    }
    check(result);
}

/// Notes a result of the encoder library that means a loss.
void AudioEncoderFFmpeg::check(int result) {
    if (result != kOk && result != hwcodec::result::kTryAgain && result != hwcodec::result::kEndOfStream)
        writeError_ = true;
}

}  // namespace Webcam
