#pragma once

#include <cstdint>
#include <memory>
#include <string>

extern "C" {
#include <libavutil/rational.h>
}

#include "media/hwaccel.h"
#include "media/result.h"

struct AVCodecContext;
struct AVFrame;
struct AVPacket;

namespace hwcodec {

/// An encoder for pictures or sound; one thread at a time uses it. Send a frame, then receive packets until
/// kTryAgain; at the end send a null frame and receive until kEndOfStream.
class FfEncoder {
public:
    /// Takes the context over.
    FfEncoder(AVCodecContext* context, int accel) : context_(context), accel_(accel) {}
    ~FfEncoder();
    FfEncoder(const FfEncoder&) = delete;
    FfEncoder& operator=(const FfEncoder&) = delete;

    /// Doing it again changes nothing.
    int Open();
    int SendFrame(const AVFrame* frame);
    int ReceivePacket(AVPacket* packet);

    /// The settings as the encoder took them, which may differ from those asked for.
    const AVCodecContext* context() const { return context_; }
    /// The HwaccelType that it was built for; kNone in software.
    int accel() const { return accel_; }

private:
    AVCodecContext* context_;
    int accel_;
    bool opened_ = false;
};

/// Values below 0 and empty texts keep the encoder's own, unless said otherwise. Pictures come in the colours
/// of cameras, BT.601; for H.264 and HEVC in limited range.
struct VideoEncoderConfig {
    int width = 0;
    int height = 0;
    int pix_fmt = -1;  ///< -1: the first that the encoder lists.
    AVRational time_base{0, 1};
    AVRational framerate{0, 1};
    std::int64_t bit_rate = 0;  ///< The rates count only when above 0,
    std::int64_t rc_max_rate = 0;
    std::int64_t rc_min_rate = 0;     ///< this one only without a quality,
    std::int64_t rc_buffer_size = 0;  ///< this one only with it.
    int quality = -1;                 ///< Constant quality, on the encoder's scale.
    bool use_qscale = false;          ///< Fixed quantiser `global_quality`; rates and quality are ignored.
    int global_quality = 0;
    int gop_size = -1;
    int max_b_frames = -1;
    int profile = -99;
    std::string preset;  ///< Software only; empty: "fast".
    std::string tune;    ///< Software only; empty: "zerolatency".
    int thread_count = 0;
    bool prefer_hardware = false;
    int hwaccel = HwaccelType::kNone;  ///< The hardware to try; kNone: what fits this machine.
    bool global_header = false;
};

struct AudioEncoderConfig {
    int sample_rate = 0;
    int sample_fmt = -1;
    int channels = 0;
    std::uint64_t channel_mask = 0;  ///< 0: the usual layout of that many channels.
    std::int64_t bit_rate = 0;
    int profile = -99;
    bool global_header = false;
};

/// An opened encoder for MJPEG, H.264 or HEVC (AVCodecID): in hardware where that is wanted and opens, else
/// in software. Null when neither does.
std::unique_ptr<FfEncoder> CreateVideoEncoder(int codecId, const VideoEncoderConfig& config);

/// The same on one HwaccelType only; null when it doesn't open.
std::unique_ptr<FfEncoder> CreateHardwareEncoder(int codecId, int accel, const VideoEncoderConfig& config);

/// An encoder that isn't opened yet. The sample format and rate are the nearest that it has: read them, and
/// after Open() the frame size, from its context. Null when there is none.
std::unique_ptr<FfEncoder> CreateAudioEncoder(int codecId, const AudioEncoderConfig& config);

}  // namespace hwcodec
