/*
 * Wraps FFmpeg's demuxer and decoder for one video stream. After open has succeeded, readPacket
 * feeds the decoder and takePicture collects what comes out, both in turn until the file ends. The
 * pictures carry times in the stream's ticks, which the query methods turn into milliseconds. The
 * stream belongs to the open file, so those methods need the file to stay open.
 */
#include "service/overlay/layers/picture_decoder.h"

extern "C" {
#include <libavcodec/avcodec.h>
#include <libavformat/avformat.h>
}

#include <algorithm>
#include <filesystem>
#include <span>

#include "foundation/text.h"
#include "media/frame_util.h"

namespace korva::vcam {
namespace {

using namespace std::chrono_literals;

constexpr AVRational kMillisecond{1, 1000};

/// A damaged file may hold any time, and sums of times must not overflow.
std::chrono::milliseconds inMilliseconds(std::int64_t ticks, AVRational tick) {
    // About 3.2e12 ms, so over two million such times can be added up before 64 bits overflow. The
    // result that av_rescale_q gives for an overflow, INT64_MIN, is clamped too.
    constexpr std::int64_t kLongest = std::chrono::milliseconds(std::chrono::years(100)).count();
    return std::chrono::milliseconds(
        std::clamp(av_rescale_q(ticks, tick, kMillisecond), -kLongest, kLongest));
}

}  // namespace

PictureDecoder::PictureDecoder() : packet_(FrameUtil::NewAVPacket()) {}

// Both calls accept null pointers, so an object that was never opened, or only in part, can be
// destroyed.
PictureDecoder::~PictureDecoder() {
    avcodec_free_context(&decoder_);
    avformat_close_input(&file_);
}

std::optional<std::string> PictureDecoder::open(const std::string& path, Kind kind) {
    if (openFile(path, kind) < 0) return "avformat_open_input";
    // For an image this step would only decode it a second time.
    if (kind == Kind::Video && avformat_find_stream_info(file_, nullptr) < 0)
        return "avformat_find_stream_info";
    const std::span streams(file_->streams, file_->nb_streams);
    const auto video = std::ranges::find(streams, AVMEDIA_TYPE_VIDEO,
                                         [](const AVStream* stream) { return stream->codecpar->codec_type; });
    if (video == streams.end()) return "no video stream";
    stream_ = *video;
    if (auto failedStep = openDecoder()) return failedStep;
    // Checked for videos only: without the stream info step, an image's size may be unknown until
    // it is decoded.
    if (kind == Kind::Video && (decoder_->width < 1 || decoder_->height < 1)) return "invalid resolution";
    return std::nullopt;
}

int PictureDecoder::openFile(const std::string& path, Kind kind) {
    // Reading a pipe or a device might never end.
    if (std::error_code ignored; !std::filesystem::is_regular_file(text::pathFromUtf8(path), ignored))
        return AVERROR(ENOENT);
    AVDictionary* options = nullptr;
    // Otherwise a name with a percent sign or a wildcard could be taken for a numbered series of
    // images.
    av_dict_set(&options, "pattern_type", "none", 0);
    if (kind == Kind::Image) {
        // The GIF reader would replace very short delays by its default, and the demuxer would
        // fill in missing durations. ImageLayer needs to see the zeros.
        av_dict_set(&options, "min_delay", "0", 0);
        av_dict_set(&options, "fflags", "+nofillin", 0);
    }
    // The prefix keeps a colon in the path from being read as the end of a protocol name.
    const int result = avformat_open_input(&file_, ("file:" + path).c_str(), nullptr, &options);
    // What is left here are options that the file's format did not take.
    av_dict_free(&options);
    return result;
}

std::optional<std::string> PictureDecoder::openDecoder() {
    const AVCodec* const codec = avcodec_find_decoder(stream_->codecpar->codec_id);
    if (!codec) return "avcodec_find_decoder";
    decoder_ = avcodec_alloc_context3(codec);
    if (!decoder_) return "avcodec_alloc_context3";
    if (avcodec_parameters_to_context(decoder_, stream_->codecpar) < 0)
        return "avcodec_parameters_to_context";
    // Has to be set before the decoder opens, so that larger pictures are refused before memory is
    // taken for them.
    decoder_->max_pixels = FrameUtil::kMostPixels;
    if (avcodec_open2(decoder_, codec, nullptr) < 0) return "avcodec_open2";
    return std::nullopt;
}

int PictureDecoder::readPacket() {
    // The result tells only about reading. It is not negative for a packet of another stream or
    // one that the decoder rejects, so success does not promise a picture.
    const int result = av_read_frame(file_, packet_.get());
    // An empty packet would tell the decoder that the file has ended.
    if (result >= 0 && packet_->stream_index == stream_->index && packet_->size > 0)
        avcodec_send_packet(decoder_, packet_.get());
    av_packet_unref(packet_.get());
    return result;
}

std::shared_ptr<AVFrame> PictureDecoder::takePicture() {
    // A new frame for each call lets the caller keep earlier pictures while decoding goes on.
    auto picture = FrameUtil::NewAVFrame();
    return avcodec_receive_frame(decoder_, picture.get()) >= 0 ? picture : nullptr;
}

int PictureDecoder::rewind() {
    // Streams need not begin at 0, so the seek aims at the stream's own start where it is known.
    const std::int64_t start = stream_->start_time == AV_NOPTS_VALUE ? 0 : stream_->start_time;
    int result = av_seek_frame(file_, stream_->index, start, AVSEEK_FLAG_BACKWARD);
    // The second attempt accepts any position that the file can offer. Only after a successful
    // seek is the decoder emptied, as its old reference pictures no longer fit.
    if (result < 0) result = avformat_seek_file(file_, stream_->index, INT64_MIN, start, INT64_MAX, 0);
    if (result >= 0) avcodec_flush_buffers(decoder_);
    return result;
}

/// A photograph's EXIF data comes with its picture, a video's turn with its stream.
Orientation PictureDecoder::orientationOf(const AVFrame& picture) const {
    const AVFrameSideData* const own = av_frame_get_side_data(&picture, AV_FRAME_DATA_DISPLAYMATRIX);
    const std::uint8_t* const matrix =
        own ? own->data : av_stream_get_side_data(stream_, AV_PKT_DATA_DISPLAYMATRIX, nullptr);
    return matrix ? Orientation::fromDisplayMatrix(reinterpret_cast<const std::int32_t*>(matrix))
                  : Orientation{};
}

std::optional<std::chrono::milliseconds> PictureDecoder::timeOf(const AVFrame& picture) const {
    // A time base without a positive denominator can't be converted. With 1/90000, a time of 90000
    // ticks becomes 1000 ms.
    if (picture.pts == AV_NOPTS_VALUE || stream_->time_base.den < 1) return std::nullopt;
    return inMilliseconds(picture.pts, stream_->time_base);
}

std::chrono::milliseconds PictureDecoder::durationOf(const AVFrame& picture) const {
    return inMilliseconds(picture.pkt_duration, stream_->time_base);
}

std::chrono::milliseconds PictureDecoder::frameDuration() const {
    const auto [frames, seconds] = stream_->avg_frame_rate;
    // Whole milliseconds, rounded down: 30000/1001 gives 33, and 25/1 gives 40. Above 1000 frames
    // a second the quotient is 0, and the fallback applies.
    const auto duration = frames > 0 ? 1000ms * seconds / frames : 0ms;
    return duration > 0ms ? duration : 33ms;
}

}  // namespace korva::vcam
