/*
 * Builds FFmpeg encoders for video and sound and drives them with this library's results. A codec
 * id and a config go in; a context is allocated, handed to an FfEncoder that owns it from then on,
 * and filled with settings, which has to happen before Open(), as FFmpeg reads them there. Video
 * encoders come back opened, from a graphics card if that is wanted and works, else from software;
 * audio encoders come back unopened. Frames then go in through SendFrame and packets come out
 * through ReceivePacket, and both refuse to work until Open() has succeeded.
 */
#include "media/encoder.h"

#include <algorithm>

extern "C" {
#include <libavcodec/avcodec.h>
#include <libavutil/channel_layout.h>
#include <libavutil/opt.h>
}

#include "foundation/log.h"

namespace hwcodec {
namespace {

/// FFmpeg's answer to sending or receiving as a result of this library.
int resultOf(int answer, const char* operation) {
    if (answer >= 0) return result::kOk;
    if (answer == AVERROR(EAGAIN)) return result::kTryAgain;
    if (answer == AVERROR_EOF) return result::kEndOfStream;
    LOG_W() << operation << " failed: " << AvErrorString(answer);
    return result::kLibraryFailed;
}

// Null for a codec other than H.264 and HEVC, MJPEG among them, and for a type without an entry
// here. CreateVideoEncoder then goes on in software.
const char* hardwareEncoder(int codecId, int accel) {
    const bool h264 = codecId == AV_CODEC_ID_H264;
    if (!h264 && codecId != AV_CODEC_ID_HEVC) return nullptr;
    switch (accel) {
        case HwaccelType::kCuda:
            return h264 ? "h264_nvenc" : "hevc_nvenc";
        case HwaccelType::kQsv:
            return h264 ? "h264_qsv" : "hevc_qsv";
        case HwaccelType::kAmf:
            return h264 ? "h264_amf" : "hevc_amf";
        case HwaccelType::kVideoToolbox:
            return h264 ? "h264_videotoolbox" : "hevc_videotoolbox";
        default:
            return nullptr;
    }
}

AVCodecContext* newHardwareContext(int codecId, int accel) {
    const char* name = hardwareEncoder(codecId, accel);
    if (!name) return nullptr;
    const AVCodec* codec = avcodec_find_encoder_by_name(name);
    if (!codec) {
        LOG_W() << "hw codec not found: " << name;
        return nullptr;
    }
    LOG_I() << "allocated hw encoder: " << name;
    return avcodec_alloc_context3(codec);
}

AVCodecContext* newSoftwareContext(int codecId) {
    const AVCodec* codec = avcodec_find_encoder(static_cast<AVCodecID>(codecId));
    if (!codec) {
        LOG_E() << "no encoder for codec id " << codecId;
        return nullptr;
    }
    return avcodec_alloc_context3(codec);
}

// MP3, Vorbis and Opus try the named library first. If the build lacks it, or for another codec
// such as AAC, FFmpeg's default encoder for the id is taken.
AVCodecContext* newAudioContext(int codecId) {
    const char* name = codecId == AV_CODEC_ID_MP3      ? "libmp3lame"
                       : codecId == AV_CODEC_ID_VORBIS ? "libvorbis"
                       : codecId == AV_CODEC_ID_OPUS   ? "libopus"
                                                       : nullptr;
    const AVCodec* codec = name ? avcodec_find_encoder_by_name(name) : nullptr;
    if (!codec) codec = avcodec_find_encoder(static_cast<AVCodecID>(codecId));
    if (!codec) {
        LOG_E() << "no audio encoder for codec id " << codecId;
        return nullptr;
    }
    LOG_I() << "audio encoder: " << codec->name;
    return avcodec_alloc_context3(codec);
}

// A quality of 0 or more swaps the lower bound for the buffer size. With quality 23, rc_min_rate
// 1000000 and rc_buffer_size 4000000, the buffer size is set and the minimum isn't; with quality
// -1 it is the other way round.
void applyRates(AVCodecContext& context, const VideoEncoderConfig& config) {
    if (config.bit_rate > 0) context.bit_rate = config.bit_rate;
    if (config.rc_max_rate > 0) context.rc_max_rate = config.rc_max_rate;
    if (config.quality < 0) {
        if (config.rc_min_rate > 0) context.rc_min_rate = config.rc_min_rate;
    } else if (config.rc_buffer_size > 0) {
        context.rc_buffer_size = static_cast<int>(config.rc_buffer_size);
    }
}

void applyConfig(AVCodecContext& context, const VideoEncoderConfig& config) {
    context.width = config.width;
    context.height = config.height;
    if (config.pix_fmt != AV_PIX_FMT_NONE) {
        context.pix_fmt = static_cast<AVPixelFormat>(config.pix_fmt);
    } else if (context.codec->pix_fmts) {
        context.pix_fmt = context.codec->pix_fmts[0];
    }
    if (context.codec_id != AV_CODEC_ID_MJPEG) {
        // Unless the file says so, players take large pictures for BT.709 and show wrong colours.
        context.colorspace = AVCOL_SPC_SMPTE170M;
        context.color_range = AVCOL_RANGE_MPEG;
    }
    context.time_base = config.time_base;
    context.framerate = config.framerate;
    if (config.profile != FF_PROFILE_UNKNOWN) context.profile = config.profile;
    // 0 is a real value here and for B-frames, meaning intra only and none at all, so only
    // negative numbers leave the default. For the thread count, 0 leaves it too.
    if (config.gop_size >= 0) context.gop_size = config.gop_size;
    if (config.max_b_frames >= 0) context.max_b_frames = config.max_b_frames;
    if (config.thread_count > 0) context.thread_count = config.thread_count;
    if (config.global_header) context.flags |= AV_CODEC_FLAG_GLOBAL_HEADER;
    if (config.use_qscale) {
        context.flags |= AV_CODEC_FLAG_QSCALE;
        context.global_quality = config.global_quality;
    } else {
        applyRates(context, config);
    }
}

// Sets the quality under each encoder's own option names; a value below 0 becomes 23. VideoToolbox
// has no case here and runs on what applyConfig has set. The answers of av_opt_set are ignored, so
// an option that the encoder doesn't know is left out without failing it.
void applyHardwareQuality(AVCodecContext& context, int accel, int quality) {
    if (quality < 0) quality = 23;
    switch (accel) {
        case HwaccelType::kCuda:
            av_opt_set(context.priv_data, "preset", "p6", 0);
            av_opt_set(context.priv_data, "tune", "hq", 0);
            av_opt_set(context.priv_data, "rc", "vbr", 0);
            av_opt_set_int(context.priv_data, "cq", quality, 0);
            break;
        case HwaccelType::kQsv:
            // QSV takes its quality from the shared field that applyConfig fills for use_qscale.
            // Calling this function in that case would overwrite the fixed quantiser, so
            // CreateHardwareEncoder skips it.
            context.global_quality = quality;
            av_opt_set(context.priv_data, "preset", "slow", 0);
            av_opt_set_int(context.priv_data, "look_ahead", 0, 0);
            break;
        case HwaccelType::kAmf:
            av_opt_set(context.priv_data, "usage", "transcoding", 0);
            av_opt_set(context.priv_data, "rc", "qvbr", 0);
            av_opt_set_int(context.priv_data, "qvbr_quality_level", quality, 0);
            av_opt_set(context.priv_data, "quality", "balanced", 0);
            break;
        default:
            break;
    }
}

std::unique_ptr<FfEncoder> createInSoftware(int codecId, const VideoEncoderConfig& config) {
    AVCodecContext* context = newSoftwareContext(codecId);
    if (!context) return nullptr;
    // From here on the encoder owns the context, so every return below frees it unless the encoder
    // itself is returned.
    auto encoder = std::make_unique<FfEncoder>(context, HwaccelType::kNone);
    applyConfig(*context, config);
    // Encoders without these options, such as FFmpeg's MJPEG, answer with an error that is
    // ignored.
    av_opt_set(context->priv_data, "preset", config.preset.empty() ? "fast" : config.preset.c_str(), 0);
    av_opt_set(context->priv_data, "tune", config.tune.empty() ? "zerolatency" : config.tune.c_str(), 0);
    if (!config.use_qscale && config.quality >= 0)
        av_opt_set_int(context->priv_data, "crf", config.quality, 0);
    return encoder->Open() == result::kOk ? std::move(encoder) : nullptr;
}

// The wanted format if the codec lists it, else the first in the list; a codec without a list gets
// the wish unchanged. FFmpeg's AAC encoder lists only planar float, so a wish for 16-bit samples
// ends there and the caller has to convert.
AVSampleFormat nearestFormat(const AVCodec& codec, int wanted) {
    if (!codec.sample_fmts) return static_cast<AVSampleFormat>(wanted);
    for (const AVSampleFormat* format = codec.sample_fmts; *format != AV_SAMPLE_FMT_NONE; ++format) {
        if (*format == wanted) return *format;
    }
    return codec.sample_fmts[0];
}

// An exact match or else the highest rate listed: with 48000, 44100 and 32000 on offer, 22050
// becomes 48000. Opus gets 48000 whatever is asked. The list ends with 0.
int nearestRate(const AVCodec& codec, int wanted) {
    if (codec.id == AV_CODEC_ID_OPUS) return 48000;
    if (!codec.supported_samplerates) return wanted;
    int highest = 0;
    for (const int* rate = codec.supported_samplerates; *rate != 0; ++rate) {
        if (*rate == wanted) return wanted;
        highest = std::max(highest, *rate);
    }
    return highest;
}

}  // namespace

std::string AvErrorString(int error) {
    // av_strerror writes a general text even for a code that it doesn't know, so its answer can be
    // ignored.
    char text[64] = {};
    av_strerror(error, text, sizeof text);
    return text;
}

FfEncoder::~FfEncoder() {
    avcodec_free_context(&context_);
}

int FfEncoder::Open() {
    if (opened_) return result::kOk;
    const int answer = avcodec_open2(context_, context_->codec, nullptr);
    if (answer < 0) {
        // No error by itself: after a graphics card comes software.
        LOG_W() << "avcodec_open2 (encoder) failed: " << AvErrorString(answer);
        return result::kOpenFailed;
    }
    opened_ = true;
    return result::kOk;
}

int FfEncoder::SendFrame(const AVFrame* frame) {
    if (!opened_) return result::kWrongState;
    // A null frame passes through and starts the draining. On kTryAgain the frame was not taken:
    // receive packets first, then send the same one again.
    return resultOf(avcodec_send_frame(context_, frame), "avcodec_send_frame");
}

int FfEncoder::ReceivePacket(AVPacket* packet) {
    if (!opened_) return result::kWrongState;
    if (!packet) return result::kInvalidArgument;
    // FFmpeg drops the packet's old content first, so one packet can serve for the whole loop.
    return resultOf(avcodec_receive_packet(context_, packet), "avcodec_receive_packet");
}

std::unique_ptr<FfEncoder> CreateHardwareEncoder(int codecId, int accel, const VideoEncoderConfig& config) {
    AVCodecContext* context = newHardwareContext(codecId, accel);
    if (!context) return nullptr;
    auto encoder = std::make_unique<FfEncoder>(context, accel);
    applyConfig(*context, config);
    if (!config.use_qscale) applyHardwareQuality(*context, accel, config.quality);
    if (encoder->Open() != result::kOk) {
        LOG_W() << "hw encoder open failed accel=" << HwaccelName(accel) << "; falling back to software";
        return nullptr;
    }
    LOG_I() << "using hw encoder accel=" << HwaccelName(accel);
    return encoder;
}

std::unique_ptr<FfEncoder> CreateVideoEncoder(int codecId, const VideoEncoderConfig& config) {
    if (codecId != AV_CODEC_ID_MJPEG && codecId != AV_CODEC_ID_H264 && codecId != AV_CODEC_ID_HEVC) {
        LOG_E() << "unsupported video encoder codec id " << codecId;
        return nullptr;
    }
    // config.hwaccel counts only together with this flag. Hardware that has no encoder for the
    // codec gives null and leads to software as well.
    if (config.prefer_hardware) {
        const int accel =
            config.hwaccel != HwaccelType::kNone ? config.hwaccel : ChooseHwaccelEncoder(codecId);
        if (auto encoder = CreateHardwareEncoder(codecId, accel, config)) return encoder;
    }
    return createInSoftware(codecId, config);
}

std::unique_ptr<FfEncoder> CreateAudioEncoder(int codecId, const AudioEncoderConfig& config) {
    AVCodecContext* context = newAudioContext(codecId);
    if (!context) return nullptr;
    auto encoder = std::make_unique<FfEncoder>(context, HwaccelType::kNone);
    context->sample_fmt = nearestFormat(*context->codec, config.sample_fmt);
    context->sample_rate = nearestRate(*context->codec, config.sample_rate);
    context->bit_rate = config.bit_rate;
    // FFmpeg's own Opus and Vorbis, where the named libraries are missing, count as experimental.
    context->strict_std_compliance = FF_COMPLIANCE_EXPERIMENTAL;
    if (config.channel_mask != 0) {
        av_channel_layout_from_mask(&context->ch_layout, config.channel_mask);
    } else {
        av_channel_layout_default(&context->ch_layout, config.channels);
    }
    // One tick is one sample, so the pts of frames count samples: at 48000 Hz with 960 samples a
    // frame they go 0, 960, 1920. This uses the rate chosen above, which may differ from the one
    // asked for.
    context->time_base = {1, context->sample_rate};
    if (config.profile != FF_PROFILE_UNKNOWN) context->profile = config.profile;
    if (config.global_header) context->flags |= AV_CODEC_FLAG_GLOBAL_HEADER;
    return encoder;
}

}  // namespace hwcodec
