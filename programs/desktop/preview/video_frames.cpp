#include "desktop/preview/video_frames.h"

#include <QFile>
#include <QImage>
#include <array>

#include <opencv2/core.hpp>

extern "C" {
#include <libavutil/buffer.h>
#include <libavutil/frame.h>
}

#include "desktop/common/log.h"
#include "media/frame_util.h"

namespace Webcam {
namespace {

struct Format {
    AVPixelFormat pixels;
    AVColorRange range;
    QVideoFrameFormat::PixelFormat shown;
    QVideoFrameFormat::ColorRange shownRange;
};

/// What is shown as it is: MJPEG in full range, all else in limited range. For planes of 4:2:2 Qt 6.4 has too
/// little memory, and a packed picture it scales with frayed edges. A window shows all pictures of one format
/// in the range of the first one.
constexpr std::array kFormats{
    Format{AV_PIX_FMT_YUVJ420P, AVCOL_RANGE_JPEG, QVideoFrameFormat::Format_YUV420P,
           QVideoFrameFormat::ColorRange_Full},
    Format{AV_PIX_FMT_GRAY8, AVCOL_RANGE_JPEG, QVideoFrameFormat::Format_Y8,
           QVideoFrameFormat::ColorRange_Full},
    Format{AV_PIX_FMT_YUV420P, AVCOL_RANGE_MPEG, QVideoFrameFormat::Format_YV12,
           QVideoFrameFormat::ColorRange_Video},
};
constexpr bool isShownByOne(QVideoFrameFormat::PixelFormat shown) {
    return std::ranges::count(kFormats, shown, &Format::shown) == 1;
}
static_assert(std::ranges::all_of(kFormats, isShownByOne, &Format::shown),
              "each range needs a format of its own");

void setPlanes(AVFrame& frame, const QVideoFrame& mapped) {
    for (int plane = 0; plane < mapped.planeCount(); ++plane) {
        frame.data[plane] = const_cast<uchar*>(mapped.bits(plane));
        frame.linesize[plane] = mapped.bytesPerLine(plane);
    }
    if (mapped.pixelFormat() == QVideoFrameFormat::Format_YV12) std::swap(frame.data[1], frame.data[2]);
}

void release(void* held, uint8_t*) {
    const std::unique_ptr<QVideoFrame> video(static_cast<QVideoFrame*>(held));
    video->unmap();
}

/// A mapped frame as FFmpeg sees it; valid while it stays mapped. Null for formats that no camera sends.
std::shared_ptr<AVFrame> viewOf(const QVideoFrame& mapped) {
    const QVideoFrameFormat shown = mapped.surfaceFormat();
    const auto format = std::ranges::find(kFormats, shown.pixelFormat(), &Format::shown);
    if (format == kFormats.end()) {
        LOG_V() << "Unsupported pixel format:" << shown.pixelFormat();
        return nullptr;
    }
    auto frame = FrameUtil::NewAVFrame();
    frame->width = mapped.width();
    frame->height = mapped.height();
    frame->format = format->pixels;
    frame->color_range = format->range;
    frame->colorspace = AVCOL_SPC_BT470BG;
    setPlanes(*frame, mapped);
    return frame;
}

bool scale(const std::shared_ptr<AVFrame>& source, const std::shared_ptr<AVFrame>& target) {
    const auto scaler = FrameUtil::ScalerCache(1).GetScaler(source, target);
    return scaler && scaler->ScaleFrameInto(source, target) >= 0;
}

QSize thumbnailSize(QSize picture) {
    const int w = picture.width();
    const int h = picture.height();
    // Upright pictures are padded to sizes that aren't exactly 9:16.
    for (const QSize upright : {QSize(736, 1280), QSize(2176, 3840), QSize(1088, 1920)}) {
        if (picture == upright) return {180, 320};
    }
    if (16 * w == 9 * h) return {180, 320};
    if (3 * w == 4 * h) return {400, 300};
    if (4 * w == 3 * h) return {300, 400};
    return {320, 180};
}

}  // namespace

cv::Mat convertQVideoFrameToMat(QVideoFrame frame, QSize size) {
    if (!frame.map(QVideoFrame::ReadOnly)) {
        LOG_V() << "Failed to map video frame";
        return {};
    }
    if (size.isEmpty()) size = frame.size();
    cv::Mat image;
    if (const auto source = viewOf(frame)) {
        image.create(size.height(), size.width(), CV_8UC3);
        const auto target = FrameUtil::NewAVFrame();
        target->width = image.cols;
        target->height = image.rows;
        target->format = AV_PIX_FMT_BGR24;
        target->data[0] = image.data;
        target->linesize[0] = static_cast<int>(image.step);
        if (!scale(source, target)) image.release();
    }
    frame.unmap();
    return image;
}

std::shared_ptr<AVFrame> newShowableFrame(int width, int height, int pixelFormat) {
    // Into odd pictures the decoder writes one row and column more than there is room for.
    if (width % 2 || height % 2) {
        LOG_V() << "can't show pictures of " << width << "x" << height;
        return nullptr;
    }
    const auto format = std::ranges::find(kFormats, pixelFormat, &Format::pixels);
    if (format == kFormats.end()) {
        return FrameUtil::NewVideoFrame(width, height, pixelFormat, AVCOL_RANGE_JPEG, AVCOL_SPC_BT470BG);
    }
    QVideoFrameFormat shown({width, height}, format->shown);
    shown.setColorRange(format->shownRange);
    // The colours of JPEG are BT.601 in full range, but Qt 6.4 mixes these up; under this name it has them
    // right.
    shown.setColorSpace(format->range == AVCOL_RANGE_JPEG ? QVideoFrameFormat::ColorSpace_AdobeRgb
                                                          : QVideoFrameFormat::ColorSpace_BT601);
    auto video = std::make_unique<QVideoFrame>(shown);
    if (!video->map(QVideoFrame::WriteOnly)) return nullptr;

    auto frame = FrameUtil::NewAVFrame();
    frame->width = width;
    frame->height = height;
    frame->format = pixelFormat;
    setPlanes(*frame, *video);
    frame->buf[0] =
        av_buffer_create(video->bits(0), static_cast<size_t>(video->mappedBytes(0)), release, video.get(), 0);
    if (!frame->buf[0]) return nullptr;
    video.release();
    return frame;
}

QVideoFrame showableFrame(const std::shared_ptr<AVFrame>& decoded) {
    if (std::ranges::find(kFormats, decoded->format, &Format::pixels) == kFormats.end()) {
        const auto converted = newShowableFrame(decoded->width, decoded->height, AV_PIX_FMT_YUVJ420P);
        return converted && scale(decoded, converted) ? showableFrame(converted) : QVideoFrame();
    }
    auto& video = *static_cast<QVideoFrame*>(av_buffer_get_opaque(decoded->buf[0]));
    // Qt lets others read a frame that is mapped for reading, but not one that is mapped for writing.
    video.unmap();
    video.map(QVideoFrame::ReadOnly);
    return video;
}

bool saveVideoFrame(const QVideoFrame& frame, const QString& path, QSize size) {
    constexpr int kBestQuality = 100;
    const cv::Mat pixels = convertQVideoFrameToMat(frame, size);
    const QImage image(pixels.data, pixels.cols, pixels.rows, static_cast<qsizetype>(pixels.step),
                       QImage::Format_BGR888);
    if (!pixels.empty() && image.save(path, "JPG", kBestQuality)) return true;
    LOG_E() << "failed to save JPG: " << path;
    QFile::remove(path);
    return false;
}

bool saveThumbnail(const QVideoFrame& frame, const QString& path) {
    return saveVideoFrame(frame, path, thumbnailSize(frame.size()));
}

}  // namespace Webcam
