/*
 * Brings the pictures of a recording into the file, either through an encoder with a thread of its
 * own or as MJPEG packets that are only given new times. open chooses the way, and thread_ and
 * encoder_ exist only on the encoding one. There a frame is queued, scaled into one reused
 * picture, encoded, and its packets are passed to the PacketWriter. The number of a picture serves
 * as its timestamp in both cases. finish must come before the file is finished, since the encoder
 * may still hold packets.
 */
#include "media/recorder/picture_track.h"

#include <algorithm>
#include <thread>

extern "C" {
#include <libavcodec/avcodec.h>
#include <libavutil/frame.h>
#include <libavutil/pixdesc.h>
}

#include "foundation/log.h"

namespace media {
namespace {

constexpr std::size_t kMostFrames = 20;    // Decoded pictures are large.
constexpr std::size_t kMostPackets = 200;  // With those of the sound, two seconds.

hwcodec::VideoEncoderConfig h264(const VideoSourceInfo& source) {
    hwcodec::VideoEncoderConfig config{.quality = 28,
                                       .gop_size = 2 * source.fps,
                                       .profile = FF_PROFILE_H264_HIGH,
                                       .preset = "veryfast",  // Slower ones lose pictures of 4K.
                                       .prefer_hardware = true,
                                       .global_header = true};
    // 1920x1080 at 30 gives 8,886,857 bits a second, a peak of 13,330,285 and a buffer for three
    // seconds of that peak. It is reckoned in 64 bits because 7680x4320 at 120 passes the range of
    // int before the division.
    config.bit_rate = std::int64_t{source.width} * source.height * source.fps / 7;
    config.rc_max_rate = config.bit_rate * 3 / 2;
    config.rc_buffer_size = config.rc_max_rate * 3;
    return config;
}

// Half of the processor's threads encode, at least one: hardware_concurrency may answer 0.
hwcodec::VideoEncoderConfig mjpeg(const VideoSourceInfo& source) {
    return {.pix_fmt = AV_PIX_FMT_YUVJ420P,
            .use_qscale = true,
            .global_quality = 4 * FF_QP2LAMBDA,
            .gop_size = source.fps,
            .thread_count = std::max(1, static_cast<int>(std::thread::hardware_concurrency() / 2))};
}

}  // namespace

bool PictureTrack::open(bool isMp4, const VideoSourceInfo& source) {
    // One tick is one picture, so that picture 90 at 30 a second lies at 3 seconds. The rate must
    // be at least 1.
    timeBase_ = {1, source.fps};
    if (takesSamples(isMp4, source)) return openPassthrough(source);
    hwcodec::VideoEncoderConfig config = isMp4 ? h264(source) : mjpeg(source);
    config.width = source.width;
    config.height = source.height;
    config.time_base = timeBase_;
    config.framerate = {source.fps, 1};
    // Without B-frames the packets come in the order in which the pictures are shown.
    config.max_b_frames = 0;
    return openEncoder(isMp4 ? AV_CODEC_ID_H264 : AV_CODEC_ID_MJPEG, config);
}

bool PictureTrack::openEncoder(int codecId, hwcodec::VideoEncoderConfig config) {
    encoder_ = hwcodec::CreateVideoEncoder(codecId, config);
    if (!encoder_) {
        LOG_E() << "failed to create video encoder, codec_id: " << codecId;
        return false;
    }
    const AVCodecContext& context = *encoder_->context();
    LOG_I() << "[VideoEncoder] codec_id=" << codecId << " accel=" << hwcodec::HwaccelName(encoder_->accel())
            << " " << context.width << "x" << context.height << "@" << config.framerate.num
            << " pix_fmt=" << av_get_pix_fmt_name(context.pix_fmt) << " bit_rate=" << context.bit_rate
            << " rc_max_rate=" << context.rc_max_rate << " global_quality=" << context.global_quality
            << " gop=" << context.gop_size << " thread count=" << config.thread_count;
    stream_ = file_.muxer().AddStream(&context);
    // Size and format are taken from the opened encoder, not from the request, as those are what
    // it accepts.
    converted_ = FrameUtil::NewAVFrameWithBuffer(context.width, context.height, context.pix_fmt, 32);
    if (stream_ < 0 || !converted_) {
        LOG_E() << "failed to add video stream, ret: " << stream_;
        return false;
    }
    converted_->color_range = codecId == AV_CODEC_ID_H264 ? AVCOL_RANGE_MPEG : AVCOL_RANGE_JPEG;
    // With a fixed quality FFmpeg's MJPEG encoder reads it from each frame.
    converted_->quality = context.global_quality;
    // Comes last, since encode uses the stream, the encoder and the converted picture.
    thread_.emplace("record encoder", [this](const Item& item) { encode(item); });
    return true;
}

bool PictureTrack::openPassthrough(const VideoSourceInfo& source) {
    AVCodecParameters* parameters = avcodec_parameters_alloc();
    parameters->codec_type = AVMEDIA_TYPE_VIDEO;
    parameters->codec_id = AV_CODEC_ID_MJPEG;
    parameters->format = AV_PIX_FMT_YUVJ420P;
    parameters->width = source.width;
    parameters->height = source.height;
    stream_ = file_.muxer().AddPassthroughStream(parameters, timeBase_);
    avcodec_parameters_free(&parameters);
    if (stream_ < 0) LOG_E() << "failed to add passthrough video stream, ret: " << stream_;
    return stream_ >= 0;
}

void PictureTrack::add(const std::shared_ptr<AVFrame>& frame, std::int64_t number) {
    thread_->post({frame, number});
}

// The new reference shares the data but has its own fields, so the times of the caller's packet
// stay as they are. Each JPEG stands alone and is therefore a key picture.
void PictureTrack::add(const std::shared_ptr<AVPacket>& sample, std::int64_t number) {
    const auto packet = FrameUtil::NewAVPacket();
    if (av_packet_ref(packet.get(), sample.get()) < 0) return;
    packet->stream_index = stream_;
    packet->pts = packet->dts = number;
    packet->duration = 1;
    packet->flags |= AV_PKT_FLAG_KEY;
    file_.write(packet, timeBase_);
}

// Without an encoder nothing waits here, and the queue of the file is the measure.
bool PictureTrack::isBacklogged() const {
    return thread_ ? thread_->waiting() >= kMostFrames : file_.waiting() >= kMostPackets;
}

// A picture that can't be scaled is left out and its number stays unused, which only lengthens the
// one before. An error of the encoder is reported, but the packets it has ready are written first.
void PictureTrack::encode(const Item& item) {
    const auto scaler = scalers_.GetScaler(item.frame, converted_);
    // The encoder may still hold the picture before.
    if (!scaler || av_frame_make_writable(converted_.get()) < 0 ||
        scaler->ScaleFrameInto(item.frame, converted_) < 0) {
        LOG_E() << "[venc-frame] scale failed, drop frame";
        return;
    }
    converted_->pts = item.number;
    const int answer = encoder_->SendFrame(converted_.get());
    writePackets();
    if (answer != hwcodec::result::kOk) onFailed_();
}

void PictureTrack::writePackets() {
    // Each round takes a new packet, because the file's thread still holds the last one.
    for (auto packet = FrameUtil::NewAVPacket();
         encoder_->ReceivePacket(packet.get()) == hwcodec::result::kOk; packet = FrameUtil::NewAVPacket()) {
        packet->stream_index = stream_;
        // Graphics cards may repeat a time, which no file takes.
        packet->dts = std::max(packet->dts, lastTime_ + 1);
        packet->pts = std::max(packet->pts, packet->dts);
        lastTime_ = packet->dts;
        file_.write(packet, encoder_->context()->time_base);
    }
}

// The thread ends first, so that nobody else uses the encoder while the null frame makes it give
// out what it holds.
void PictureTrack::finish() {
    thread_.reset();
    if (!encoder_) return;
    encoder_->SendFrame(nullptr);
    writePackets();
}

}  // namespace media
