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

/// A video file that is open for questions.
class VideoFile {
public:
    /// A failure to open is logged with `logPrefix` before it.
    VideoFile(const QString& pathOrUrl, const char* logPrefix) : path(localFilePath(pathOrUrl)) {
        // Without the scheme FFmpeg would take a name such as "concat:a|b" for a protocol.
        const int error =
            avformat_open_input(&file_, ("file:" + path).toUtf8().constData(), nullptr, nullptr);
        if (error < 0) LOG_W() << logPrefix << "failed to open overlay video: " << path << errorText(error);
    }
    ~VideoFile() { avformat_close_input(&file_); }
    Q_DISABLE_COPY_MOVE(VideoFile)

    [[nodiscard]] bool isOpen() const { return file_ != nullptr; }
    /// Negative for an error of FFmpeg.
    [[nodiscard]] int readStreamInfo() { return avformat_find_stream_info(file_, nullptr); }
    [[nodiscard]] const AVStream* firstVideoStream() const {
        for (const AVStream* const stream : std::span(file_->streams, file_->nb_streams))
            if (stream->codecpar->codec_type == AVMEDIA_TYPE_VIDEO) return stream;
        return nullptr;
    }

    const QString path;

private:
    AVFormatContext* file_ = nullptr;
};

/// Empty when the stream's decoder opens.
QString decoderTrouble(const AVCodecParameters& stream) {
    const AVCodec* const codec = avcodec_find_decoder(stream.codec_id);
    if (!codec)
        return QString("no decoder for codec_id=%1(%2)")
            .arg(stream.codec_id)
            .arg(avcodec_get_name(stream.codec_id));
    AVCodecContext* decoder = avcodec_alloc_context3(codec);
    if (!decoder) return "failed to alloc codec context";
    const auto freeDecoder = qScopeGuard([&decoder] { avcodec_free_context(&decoder); });
    const bool opens =
        avcodec_parameters_to_context(decoder, &stream) >= 0 && avcodec_open2(decoder, codec, nullptr) >= 0;
    return opens ? "" : "failed to open decoder";
}

QString decodingTrouble(VideoFile& video) {
    if (video.readStreamInfo() < 0) return "failed to read stream info";
    const AVStream* const stream = video.firstVideoStream();
    return stream ? decoderTrouble(*stream->codecpar) : "no video stream";
}

double rotationOf(const AVStream& stream) {
    std::size_t size = 0;
    const uint8_t* const matrix = av_stream_get_side_data(&stream, AV_PKT_DATA_DISPLAYMATRIX, &size);
    if (matrix && size >= 9 * sizeof(int32_t))
        return av_display_rotation_get(reinterpret_cast<const int32_t*>(matrix));
    const AVDictionaryEntry* const entry = av_dict_get(stream.metadata, "rotate", nullptr, 0);
    return entry ? QByteArray(entry->value).toDouble() : 0;
}

bool liesOnItsSide(const AVStream& stream) {
    const double angle = std::abs(rotationOf(stream));
    return std::abs(angle - 90) < 1 || std::abs(angle - 270) < 1;
}

}  // namespace

bool imageDecodable(const QString& file) {
    QImageReader reader(localFilePath(file));
    const bool known = reader.canRead();
    if (known && !reader.read().isNull()) return true;
    LOG_W() << "imageDecodable: " << (known ? "failed to decode image: " : "cannot read image: ")
            << reader.fileName() << ", error: " << reader.errorString();
    return false;
}

QSize imagePixelSize(const QString& file) {
    const QImageReader reader(localFilePath(file));
    const bool onItsSide = reader.transformation().testFlag(QImageIOHandler::TransformationRotate90);
    return onItsSide ? reader.size().transposed() : reader.size();
}

bool videoDecodable(const QString& file) {
    VideoFile video(file, "videoDecodable: ");
    if (!video.isOpen()) return false;
    const QString trouble = decodingTrouble(video);
    if (!trouble.isEmpty()) LOG_W() << "videoDecodable: " << trouble << ": " << video.path;
    return trouble.isEmpty();
}

double videoFrameRate(const QString& file) {
    VideoFile video(file, "videoFrameRate: ");
    const AVStream* const stream =
        video.isOpen() && video.readStreamInfo() >= 0 ? video.firstVideoStream() : nullptr;
    if (!stream) return 0;
    for (const AVRational rate : {stream->avg_frame_rate, stream->r_frame_rate})
        if (rate.num > 0 && rate.den > 0) return av_q2d(rate);
    return 0;
}

QSize videoPixelSize(const QString& file) {
    VideoFile video(file, "");
    if (!video.isOpen()) return {};
    if (const int error = video.readStreamInfo(); error < 0) {
        LOG_W() << "failed to read overlay video stream info: " << video.path << errorText(error);
        return {};
    }
    const AVStream* const stream = video.firstVideoStream();
    const QSize size = stream ? QSize(stream->codecpar->width, stream->codecpar->height) : QSize();
    if (size.isEmpty()) return {};
    return liesOnItsSide(*stream) ? size.transposed() : size;
}

QSize mediaPixelSize(const OverlayItemData& item) {
    return item.isVideo() ? videoPixelSize(item.content) : imagePixelSize(item.content);
}

}  // namespace Webcam::OverlayHelper
