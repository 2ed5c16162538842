/*
 * Reads size, frame rate and decodability from media files, pictures through QImageReader and
 * videos through FFmpeg. A video is opened, its stream info read and its first video stream
 * examined; scope guards free the FFmpeg objects on every way out. Failures are logged and show in
 * the result as default values, not as errors. Stored sizes are turned upright when the file asks
 * for a quarter turn.
 */
#include "desktop/overlays/content/media_probes.h"

#include <QImageReader>
#include <QScopeGuard>
#include <span>

extern "C" {
#include <libavcodec/avcodec.h>
#include <libavformat/avformat.h>
#include <libavutil/display.h>
}

#include "desktop/common/log.h"
#include "desktop/overlays/content/overlay_helper.h"

namespace Webcam::OverlayHelper {
namespace {

QString errorText(int error) {
    char text[AV_ERROR_MAX_STRING_SIZE] = {};
    av_strerror(error, text, sizeof text);
    return QString(", ffmpeg error: ") + text;
}

/// Empty when the stream's decoder opens.
QString decoderTrouble(const AVCodecParameters& stream) {
    const AVCodec* const codec = avcodec_find_decoder(stream.codec_id);
    if (!codec)
        return QString("no decoder for codec_id=%1(%2)")
            .arg(stream.codec_id)
            .arg(avcodec_get_name(stream.codec_id));
    AVCodecContext* decoder = avcodec_alloc_context3(codec);
    if (!decoder) return "failed to alloc codec context";
    // Runs on both returns below, so the context is freed whether or not the decoder opens. The
    // pointer is captured by reference because FFmpeg also sets it to null.
    const auto freeDecoder = qScopeGuard([&decoder] { avcodec_free_context(&decoder); });
    const bool opens =
        avcodec_parameters_to_context(decoder, &stream) >= 0 && avcodec_open2(decoder, codec, nullptr) >= 0;
    return opens ? "" : "failed to open decoder";
}

// The display matrix wins over the older "rotate" tag. It is nine 32-bit numbers, so shorter side
// data is passed over rather than read beyond its end. Without either the angle is 0.
double rotationOf(const AVStream& stream) {
    std::size_t size = 0;
    const uint8_t* const matrix = av_stream_get_side_data(&stream, AV_PKT_DATA_DISPLAYMATRIX, &size);
    if (matrix && size >= 9 * sizeof(int32_t))
        return av_display_rotation_get(reinterpret_cast<const int32_t*>(matrix));
    const AVDictionaryEntry* const entry = av_dict_get(stream.metadata, "rotate", nullptr, 0);
    return entry ? QByteArray(entry->value).toDouble() : 0;
}

// The sign doesn't matter, as a quarter turn either way swaps the sides: -90 becomes 90 and
// matches. One degree of slack absorbs rounding; 180 keeps the sides as they are.
bool liesOnItsSide(const AVStream& stream) {
    const double angle = std::abs(rotationOf(stream));
    return std::abs(angle - 90) < 1 || std::abs(angle - 270) < 1;
}

QSize uprightSizeOf(const AVStream& stream) {
    const QSize size(stream.codecpar->width, stream.codecpar->height);
    return liesOnItsSide(stream) ? size.transposed() : size;
}

// Takes the average rate, or the stream's base rate if the average is unset. Both parts must be
// positive, since av_q2d divides them: 30000/1001 gives about 29.97, while 0/0 is skipped. A
// result of 0 means unknown and breaks no upper limit.
double frameRateOf(const AVStream& stream) {
    for (const AVRational rate : {stream.avg_frame_rate, stream.r_frame_rate})
        if (rate.num > 0 && rate.den > 0) return av_q2d(rate);
    return 0;
}

const AVStream* firstVideoStream(const AVFormatContext& file) {
    for (const AVStream* const stream : std::span(file.streams, file.nb_streams))
        if (stream->codecpar->codec_type == AVMEDIA_TYPE_VIDEO) return stream;
    return nullptr;
}

}  // namespace

bool imageDecodable(const QString& file) {
    QImageReader reader(localFilePath(file));
    const bool known = reader.canRead();
    // Reading decodes the whole picture, so a file with a good header but damaged data can still
    // fail here.
    if (known && !reader.read().isNull()) return true;
    LOG_W() << "imageDecodable: " << (known ? "failed to decode image" : "cannot read image")
            << ", error: " << reader.errorString();
    return false;
}

QSize imagePixelSize(const QString& file) {
    const QImageReader reader(localFilePath(file));
    // QImageReader::size() ignores the orientation stored in the file. The flag for 90 degrees is
    // also part of the value for 270, so this one test covers both.
    const bool onItsSide = reader.transformation().testFlag(QImageIOHandler::TransformationRotate90);
    return onItsSide ? reader.size().transposed() : reader.size();
}

VideoFacts videoFacts(const QString& file) {
    const QString path = localFilePath(file);
    const auto fail = [](const QString& trouble, const QString& error = {}) {
        LOG_W() << "videoDecodable: " << trouble << error;
        return VideoFacts();
    };
    AVFormatContext* video = nullptr;
    // Without the scheme FFmpeg would take a name such as "concat:a|b" for a protocol.
    const int opened = avformat_open_input(&video, ("file:" + path).toUtf8().constData(), nullptr, nullptr);
    if (opened < 0) return fail("failed to open overlay video", errorText(opened));
    // Set up only after a successful open, as FFmpeg frees the context itself when opening fails.
    // The stream belongs to this context, so its values are copied into the result before the
    // guard closes it.
    const auto close = qScopeGuard([&video] { avformat_close_input(&video); });
    if (const int read = avformat_find_stream_info(video, nullptr); read < 0)
        return fail("failed to read stream info", errorText(read));
    const AVStream* const stream = firstVideoStream(*video);
    if (!stream) return fail("no video stream");
    const QString trouble = decoderTrouble(*stream->codecpar);
    // Called just for its log line; the empty result is dropped. Size and frame rate are still
    // returned when no decoder opens.
    if (!trouble.isEmpty()) fail(trouble);
    return {
        .size = uprightSizeOf(*stream), .frameRate = frameRateOf(*stream), .decodable = trouble.isEmpty()};
}

QSize mediaPixelSize(const OverlayItemData& item) {
    return item.isVideo() ? videoFacts(item.content).size : imagePixelSize(item.content);
}

}  // namespace Webcam::OverlayHelper
