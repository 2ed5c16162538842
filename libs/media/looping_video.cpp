#include "media/looping_video.h"

#include <cerrno>
#include <span>
#include <utility>

extern "C" {
#include <libavcodec/avcodec.h>
#include <libavformat/avformat.h>
}

#include "foundation/log.h"
#include "media/frame_util.h"
#include "media/result.h"
#include "platform/system/clock.h"

namespace media {
namespace {

using namespace std::chrono_literals;

constexpr AVRational kMillisecond{1, 1000};

/// More packets than a decoder and its threads ever hold back before their first picture. A short video needs
/// several passes to get through them.
constexpr int kMostPacketsWithoutFrame = 64;

bool succeeded(int result) {
    if (result < 0) LOG_E() << "ffmpeg error info : " << hwcodec::AvErrorString(result);
    return result >= 0;
}

/// The last one; a cover picture isn't one.
const AVStream* videoStreamOf(const AVFormatContext& file) {
    const AVStream* found = nullptr;
    for (const AVStream* stream : std::span(file.streams, file.nb_streams)) {
        const bool cover = stream->disposition & AV_DISPOSITION_ATTACHED_PIC;
        if (stream->codecpar->codec_type == AVMEDIA_TYPE_VIDEO && !cover) found = stream;
    }
    return found;
}

}  // namespace

LoopingVideo::LoopingVideo() : packet_(FrameUtil::NewAVPacket()) {}

LoopingVideo::~LoopingVideo() {
    if (decoder_) {
        LOG_V() << "avcodec_free_context";
        avcodec_free_context(&decoder_);
    }
    if (file_) {
        LOG_V() << "avformat_close_input";
        avformat_close_input(&file_);
    }
}

std::unique_ptr<LoopingVideo> LoopingVideo::open(const std::string& path) {
    std::unique_ptr<LoopingVideo> video(new LoopingVideo);
    if (!video->openFile(path) || !video->openDecoder()) return nullptr;
    return video;
}

bool LoopingVideo::openFile(const std::string& path) {
    LOG_I() << "----------start open";
    const int opened = avformat_open_input(&file_, ("file:" + path).c_str(), nullptr, nullptr);
    LOG_I() << "----------finish open";
    if (!succeeded(opened)) return false;

    LOG_I() << "start avformat_find_stream_info";
    const int examined = avformat_find_stream_info(file_, nullptr);
    LOG_I() << "finish avformat_find_stream_info";
    if (!succeeded(examined)) return false;

    stream_ = videoStreamOf(*file_);
    if (!stream_) LOG_E() << "failed to get video stream";
    return stream_ != nullptr;
}

bool LoopingVideo::openDecoder() {
    const AVCodec* codec = avcodec_find_decoder(stream_->codecpar->codec_id);
    if (!codec) return succeeded(AVERROR(EINVAL));
    decoder_ = avcodec_alloc_context3(codec);
    if (!decoder_) return succeeded(AVERROR(ENOMEM));
    if (!succeeded(avcodec_parameters_to_context(decoder_, stream_->codecpar))) return false;
    decoder_->thread_count = 0;  // As many as FFmpeg finds right.
    return succeeded(avcodec_open2(decoder_, codec, nullptr));
}

std::shared_ptr<AVFrame> LoopingVideo::nextFrame(std::stop_token stop) {
    auto frame = FrameUtil::NewAVFrame();
    while (avcodec_receive_frame(decoder_, frame.get()) < 0) {
        if (stop.stop_requested() || !feedDecoder(stop)) return nullptr;
    }
    packetsWithoutFrame_ = 0;
    return frame;
}

/// Reads once; false when there is no use in trying again.
bool LoopingVideo::feedDecoder(std::stop_token stop) {
    av_packet_unref(packet_.get());
    const int read = av_read_frame(file_, packet_.get());
    if (read == AVERROR_EOF) return rewind();
    if (read == AVERROR(EAGAIN)) return platform::clock::sleep(5ms, stop);
    if (!succeeded(read)) return false;
    if (packet_->size == 0 || packet_->stream_index != stream_->index) return true;
    ++packetsInPass_;
    ++packetsWithoutFrame_;
    return succeeded(avcodec_send_packet(decoder_, packet_.get()));
}

/// The decoder isn't flushed: what it still holds comes out before the pictures of the next pass.
bool LoopingVideo::rewind() {
    if (std::exchange(packetsInPass_, 0) == 0 || packetsWithoutFrame_ > kMostPacketsWithoutFrame) {
        LOG_E() << "no picture in a whole pass through the video";
        return false;
    }
    // A video that was trimmed without being encoded anew has its first key frame before the time 0.
    return av_seek_frame(file_, stream_->index, 0, AVSEEK_FLAG_BACKWARD) >= 0 ||
           succeeded(av_seek_frame(file_, stream_->index, 0, 0));
}

std::chrono::milliseconds LoopingVideo::timeOf(const AVFrame& frame) const {
    if (frame.pts == AV_NOPTS_VALUE) return 0ms;
    return std::chrono::milliseconds(av_rescale_q(frame.pts, stream_->time_base, kMillisecond));
}

std::chrono::milliseconds LoopingVideo::durationOf(const AVFrame& frame) const {
    std::int64_t duration = av_rescale_q(frame.pkt_duration, stream_->time_base, kMillisecond);
    if (duration <= 0 && stream_->avg_frame_rate.num > 0)
        duration = av_rescale_q(1, av_inv_q(stream_->avg_frame_rate), kMillisecond);
    return duration > 0 ? std::chrono::milliseconds(duration) : 40ms;
}

}  // namespace media
