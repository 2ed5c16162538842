/*
 * Opens a picture or video with FFmpeg and returns its first decodable frame as an image, along
 * with the rotation stored in the file. The size is tested on the header, again after the streams
 * are analysed, and limited once more in the decoder, so an oversized file is turned away as early
 * as possible. Failures come back in the result: FFmpeg's own negative code where a call gave one,
 * else a BackgroundResult. Scope guards free the input and the decoder on each way out.
 */
#include "desktop/virtual_camera/backgrounds/first_frame.h"

#include <QScopeGuard>
#include <span>

extern "C" {
#include <libavcodec/avcodec.h>
#include <libavformat/avformat.h>
#include <libavutil/display.h>
}

#include "desktop/common/log.h"
#include "desktop/virtual_camera/backgrounds/background_check.h"
#include "media/frame_util.h"

namespace Webcam {
namespace {

FirstFrame ffmpegFailure(int error) {
    char text[AV_ERROR_MAX_STRING_SIZE] = {};
    av_strerror(error, text, sizeof text);
    LOG_V() << "ffmpeg error info : " << text;
    return {.result = error};
}

FirstFrame failure(const char* reason) {
    LOG_V() << reason;
    return {.result = kBackgroundUnusable};
}

// If there are several video streams the last one wins. The size tests and the decoding share this
// choice, so they concern the same stream.
const AVStream* lastVideoStream(const AVFormatContext& file) {
    const AVStream* video = nullptr;
    for (const AVStream* stream : std::span(file.streams, file.nb_streams))
        if (stream->codecpar->codec_type == AVMEDIA_TYPE_VIDEO) video = stream;
    return video;
}

bool isTooBig(const AVStream* video) {
    // A missing stream passes, since the header may not list it yet; readFirstFrame() deals with
    // that after the analysis. As for sizes, 2560 x 1440 is too big, while 4000 x 1000 passes
    // because its height stays within the limits.
    if (!video || !isTooBigForBackground({video->codecpar->width, video->codecpar->height})) return false;
    LOG_W() << "res is big";
    return true;
}

double rotationOf(const AVStream& stream) {
    const uint8_t* const matrix = av_stream_get_side_data(&stream, AV_PKT_DATA_DISPLAYMATRIX, nullptr);
    if (!matrix) return 0;
    // FFmpeg gives the angle counterclockwise, so the sign is turned to make it clockwise. For a
    // matrix that can't be inverted it gives NaN, which becomes 0 below.
    const double angle = -av_display_rotation_get(reinterpret_cast<const int32_t*>(matrix));
    LOG_I() << "Rotation angle: " << angle;
    return std::isfinite(angle) ? angle : 0;
}

/// Null when the stream holds no picture.
std::shared_ptr<AVFrame> decodeOne(AVFormatContext& file, const AVStream& stream, AVCodecContext& decoder) {
    const auto frame = FrameUtil::NewAVFrame();
    // EAGAIN means that the decoder wants more input, so starting with it makes the loop read the
    // first packet.
    int received = AVERROR(EAGAIN);
    while (received == AVERROR(EAGAIN)) {
        const auto packet = FrameUtil::NewAVPacket();
        const bool ended = av_read_frame(&file, packet.get()) < 0;
        if (!ended && packet->stream_index != stream.index) continue;
        // At the end of a very short video the decoder still holds its pictures back.
        if (avcodec_send_packet(&decoder, ended ? nullptr : packet.get()) < 0) return nullptr;
        received = avcodec_receive_frame(&decoder, frame.get());
    }
    return received == 0 ? frame : nullptr;
}

QImage imageOf(const std::shared_ptr<AVFrame>& frame) {
    const auto rgb = FrameUtil::NewAVFrameWithBuffer(frame->width, frame->height, AV_PIX_FMT_RGB24);
    const auto scaler = rgb ? FrameUtil::ScalerCache(1).GetScaler(frame, rgb) : nullptr;
    if (!scaler || scaler->ScaleFrameInto(frame, rgb) < 0) return {};
    // The QImage only borrows the frame's memory, which is released on return, hence the deep
    // copy. The line size is passed because rows may be padded.
    return QImage(rgb->data[0], rgb->width, rgb->height, rgb->linesize[0], QImage::Format_RGB888).copy();
}

FirstFrame decodeFirstFrame(AVFormatContext& file, const AVStream& stream) {
    const AVCodec* const codec = avcodec_find_decoder(stream.codecpar->codec_id);
    if (!codec) return failure("failed to find decoder");
    AVCodecContext* decoder = avcodec_alloc_context3(codec);
    if (!decoder) return failure("failed to create decode context");
    const auto freeDecoder = qScopeGuard([&decoder] { avcodec_free_context(&decoder); });
    if (const int error = avcodec_parameters_to_context(decoder, stream.codecpar); error < 0)
        return ffmpegFailure(error);
    // Has to be set before decoding starts: the stream itself may hold larger pictures than its
    // header states, and the decoder then refuses them.
    decoder->max_pixels = kMostBackgroundPixels;
    if (const int error = avcodec_open2(decoder, codec, nullptr); error < 0) return ffmpegFailure(error);

    const auto frame = decodeOne(file, stream, *decoder);
    const QImage picture = frame ? imageOf(frame) : QImage();
    if (picture.isNull()) return failure("frame_error");
    return {.picture = picture, .rotation = rotationOf(stream)};
}

}  // namespace

FirstFrame readFirstFrame(const QString& file) {
    AVFormatContext* input = nullptr;
    LOG_I() << "-----start open";
    if (const int error = avformat_open_input(&input, file.toUtf8().constData(), nullptr, nullptr); error < 0)
        return ffmpegFailure(error);
    LOG_I() << "-----finish open";
    // Set up only after a successful opening, as avformat_open_input() frees the context itself
    // when it fails.
    const auto closeInput = qScopeGuard([&input] { avformat_close_input(&input); });
    // Finding out more about the streams decodes pictures, so the size in the header is tested before that
    // too.
    if (isTooBig(lastVideoStream(*input))) return {.result = kResolutionTooHigh};
    LOG_I() << "start stream_info";
    if (const int error = avformat_find_stream_info(input, nullptr); error < 0) return ffmpegFailure(error);
    LOG_I() << "finish stream_info";
    const AVStream* const video = lastVideoStream(*input);
    if (!video) return failure("failed to get video stream");
    // The analysis may have filled in a size, or found a stream, that the header lacked.
    if (isTooBig(video)) return {.result = kResolutionTooHigh};
    return decodeFirstFrame(*input, *video);
}

}  // namespace Webcam
