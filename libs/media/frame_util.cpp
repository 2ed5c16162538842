/*
 * Creates, converts and scales pictures between FFmpeg frames and OpenCV images. Frames come from
 * the New functions as shared pointers that free them. libyuv does most of the conversions; a
 * Scaler decides once, when it is built, between a libyuv way for 4:2:0 and a swscale context, and
 * ScalerCache keeps scalers for reuse by format and size. Colour range and matrix travel as labels
 * on the frame, and the coefficients are chosen by them, so samples and labels have to change
 * together.
 */
#include "media/frame_util.h"

#include <algorithm>
#include <cstdint>
#include <iterator>
#include <utility>

#include <libyuv.h>
#include <opencv2/imgproc.hpp>

extern "C" {
#include <libavcodec/packet.h>
#include <libavutil/frame.h>
#include <libavutil/opt.h>
#include <libswscale/swscale.h>
}

#include "foundation/log.h"

namespace FrameUtil {
namespace {

// The YUVJ formats are full range by definition, whatever the frame's label says. For the others
// an unspecified range counts as limited.
bool isFullRange(int pixelFormat, int colorRange) {
    switch (pixelFormat) {
        case AV_PIX_FMT_YUVJ420P:
        case AV_PIX_FMT_YUVJ422P:
        case AV_PIX_FMT_YUVJ444P:
        case AV_PIX_FMT_YUVJ440P:
            return true;
        default:
            return colorRange == AVCOL_RANGE_JPEG;
    }
}

/// The format without its colour range, which the scaler is told by itself.
AVPixelFormat withoutRange(int pixelFormat) {
    switch (pixelFormat) {
        case AV_PIX_FMT_YUVJ420P:
            return AV_PIX_FMT_YUV420P;
        case AV_PIX_FMT_YUVJ422P:
            return AV_PIX_FMT_YUV422P;
        case AV_PIX_FMT_YUVJ444P:
            return AV_PIX_FMT_YUV444P;
        case AV_PIX_FMT_YUVJ440P:
            return AV_PIX_FMT_YUV440P;
        default:
            return static_cast<AVPixelFormat>(pixelFormat);
    }
}

// BT.709 is used only when the frame names it; all else is read as BT.601. The full-range
// constants of BT.601 also need the frame to name SMPTE170M or to be YUVJ420P, otherwise the
// limited ones are taken.
const libyuv::YuvConstants* coefficients(const AVFrame& frame) {
    const bool full = isFullRange(frame.format, frame.color_range);
    if (frame.colorspace == AVCOL_SPC_BT709)
        return full ? &libyuv::kYuvF709Constants : &libyuv::kYuvH709Constants;
    const bool named = frame.colorspace == AVCOL_SPC_SMPTE170M || frame.format == AV_PIX_FMT_YUVJ420P;
    return full && named ? &libyuv::kYuvJPEGConstants : &libyuv::kYuvI601Constants;
}

/// Squeezes the samples of a YUV420P picture into the limited range. That is a mix with a grey, which libyuv
/// does as fast as a copy.
void squeezeRange(const AVFrame& source, const AVFrame& target) {
    struct Mix {
        std::uint8_t grey;
        int share;  ///< Of 256.
    };
    // Mixed as (sample * (256 - share) + grey * share) / 256. For luma, 0 gives 114 * 36 / 256,
    // about 16, and 255 gives 219 + 16 = 235. For chroma, 0 and 255 land at about 16 and 240, and
    // 128 stays 128.
    constexpr Mix kLuma{114, 36}, kChroma{128, 31};
    for (int plane = 0; plane < 3; ++plane) {
        const int width = plane == 0 ? target.width : (target.width + 1) / 2;
        const int height = plane == 0 ? target.height : (target.height + 1) / 2;
        const auto [grey, share] = plane == 0 ? kLuma : kChroma;
        // One grey row with a stride of 0 stands for a whole plane. Each output byte depends only
        // on the input byte in the same place, so source and target may be the same frame.
        const std::vector<std::uint8_t> row(static_cast<std::size_t>(width), grey);
        libyuv::InterpolatePlane(source.data[plane], source.linesize[plane], row.data(), 0,
                                 target.data[plane], target.linesize[plane], width, height, share);
    }
}

int scalePlanar(const AVFrame& source, const AVFrame& target, bool toLimited) {
    // At equal size the squeeze itself moves the samples from source to target, so the scaling,
    // which would be a mere copy, is skipped. Otherwise the target is filled first and then
    // squeezed in place.
    const bool sameSize = source.width == target.width && source.height == target.height;
    if (!sameSize || !toLimited) {
        libyuv::I420Scale(source.data[0], source.linesize[0], source.data[1], source.linesize[1],
                          source.data[2], source.linesize[2], source.width, source.height, target.data[0],
                          target.linesize[0], target.data[1], target.linesize[1], target.data[2],
                          target.linesize[2], target.width, target.height, libyuv::kFilterBox);
    }
    if (toLimited) squeezeRange(sameSize ? source : target, target);
    return target.height;
}

void convertI420(const AVFrame& frame, cv::Mat& image) {
    // libyuv's RGB24 lies in memory as blue, green, red, which is OpenCV's usual order.
    libyuv::I420ToRGB24Matrix(frame.data[0], frame.linesize[0], frame.data[1], frame.linesize[1],
                              frame.data[2], frame.linesize[2], image.data, static_cast<int>(image.step),
                              coefficients(frame), frame.width, frame.height);
}

bool convertUyvy(const AVFrame& frame, cv::Mat& image) {
    // Goes by way of 4:2:0, which halves the chroma rows. Range and colour space are passed on,
    // because convertI420 picks its coefficients by them.
    const auto planar =
        NewVideoFrame(frame.width, frame.height, AV_PIX_FMT_YUV420P, frame.color_range, frame.colorspace);
    if (!planar) return false;
    libyuv::UYVYToI420(frame.data[0], frame.linesize[0], planar->data[0], planar->linesize[0],
                       planar->data[1], planar->linesize[1], planar->data[2], planar->linesize[2],
                       frame.width, frame.height);
    convertI420(*planar, image);
    return true;
}

}  // namespace

std::shared_ptr<AVFrame> NewAVFrame() {
    AVFrame* frame = av_frame_alloc();
    LOG_CHECK(frame != nullptr) << "alloc frame nullptr";
    return {frame, [](AVFrame* last) { av_frame_free(&last); }};
}

std::shared_ptr<AVPacket> NewAVPacket() {
    AVPacket* packet = av_packet_alloc();
    LOG_CHECK(packet != nullptr) << "malloc AVPacket return nullptr";
    return {packet, [](AVPacket* last) { av_packet_free(&last); }};
}

std::shared_ptr<AVFrame> NewAVFrameWithBuffer(int width, int height, int pixelFormat, int alignment) {
    auto frame = NewAVFrame();
    frame->width = width;
    frame->height = height;
    frame->format = pixelFormat;
    if (av_frame_get_buffer(frame.get(), alignment) < 0) {
        LOG_E() << "no frame of " << width << "x" << height << ", pixel format " << pixelFormat;
        return nullptr;
    }
    return frame;
}

std::shared_ptr<AVFrame> NewVideoFrame(int width, int height, int pixelFormat, int colorRange,
                                       int colorSpace) {
    // A frame on the graphics card gets no memory here, and its width and height stay 0.
    const bool onGraphicsCard = pixelFormat == AV_PIX_FMT_CUDA || pixelFormat == AV_PIX_FMT_VIDEOTOOLBOX;
    auto frame = onGraphicsCard ? NewAVFrame() : NewAVFrameWithBuffer(width, height, pixelFormat, 32);
    if (!frame) return nullptr;
    frame->format = pixelFormat;
    frame->color_range = static_cast<AVColorRange>(colorRange);
    frame->colorspace = static_cast<AVColorSpace>(colorSpace);
    return frame;
}

// Only for 4:2:0 frames in full range that weren't squeezed before: a second call would take white
// from 235 down to 218. The samples change in place, so everyone who shares the buffer sees it.
// Format and range are relabelled as well, or isFullRange would go on calling a YUVJ420P frame
// full.
void LimitRange(AVFrame& frame) {
    squeezeRange(frame, frame);
    frame.format = AV_PIX_FMT_YUV420P;
    frame.color_range = AVCOL_RANGE_MPEG;
}

cv::Mat AVFrameToMat(const std::shared_ptr<AVFrame>& frame) {
    if (!frame || frame->width <= 0 || frame->height <= 0) return {};
    cv::Mat image(frame->height, frame->width, CV_8UC3);
    switch (frame->format) {
        case AV_PIX_FMT_YUV420P:
        case AV_PIX_FMT_YUVJ420P:
            convertI420(*frame, image);
            return image;
        case AV_PIX_FMT_UYVY422:
            return convertUyvy(*frame, image) ? image : cv::Mat();
        case AV_PIX_FMT_NV12:
            libyuv::NV12ToRGB24Matrix(frame->data[0], frame->linesize[0], frame->data[1], frame->linesize[1],
                                      image.data, static_cast<int>(image.step), coefficients(*frame),
                                      frame->width, frame->height);
            return image;
        case AV_PIX_FMT_RGBA:
            cv::cvtColor(cv::Mat(frame->height, frame->width, CV_8UC4, frame->data[0],
                                 static_cast<std::size_t>(frame->linesize[0])),
                         image, cv::COLOR_RGBA2BGR);
            return image;
        default:
            LOG_E() << "no image from a frame of pixel format " << frame->format;
            return {};
    }
}

// Takes 8-bit BGR and makes YUYV in limited BT.601 only, as those are the coefficients built into
// libyuv's RGB24ToI420. The way over 4:2:0 gives each pair of rows the same chroma.
std::shared_ptr<AVFrame> MatToAVFrame(const cv::Mat& image, int pixelFormat, int colorRange, int colorSpace) {
    if (image.empty() || image.type() != CV_8UC3 || pixelFormat != AV_PIX_FMT_YUYV422 ||
        colorRange != AVCOL_RANGE_MPEG || colorSpace != AVCOL_SPC_SMPTE170M) {
        LOG_E() << "no frame of pixel format " << pixelFormat << " from an image of type " << image.type();
        return nullptr;
    }
    auto frame = NewVideoFrame(image.cols, image.rows, pixelFormat, colorRange, colorSpace);
    const auto planar = NewVideoFrame(image.cols, image.rows, AV_PIX_FMT_YUV420P, colorRange, colorSpace);
    if (!frame || !planar) return nullptr;
    libyuv::RGB24ToI420(image.data, static_cast<int>(image.step), planar->data[0], planar->linesize[0],
                        planar->data[1], planar->linesize[1], planar->data[2], planar->linesize[2],
                        image.cols, image.rows);
    libyuv::I420ToYUY2(planar->data[0], planar->linesize[0], planar->data[1], planar->linesize[1],
                       planar->data[2], planar->linesize[2], frame->data[0], frame->linesize[0], image.cols,
                       image.rows);
    return frame;
}

bool IsSameAspectRatio(cv::Size first, cv::Size second) {
    const auto shown = [](cv::Size size) {
        // These sizes have one side rounded up to a multiple of 32 and count as the picture they
        // show. So 1920x1088 matches 1280x720: 1920 * 720 equals 1080 * 1280.
        if (size == cv::Size(1920, 1088)) return cv::Size(1920, 1080);
        if (size == cv::Size(736, 1280)) return cv::Size(720, 1280);
        if (size == cv::Size(2176, 3840)) return cv::Size(2160, 3840);
        return size;
    };
    const cv::Size a = shown(first);
    const cv::Size b = shown(second);
    return std::int64_t{a.width} * b.height == std::int64_t{a.height} * b.width;
}

// Cuts the image round its centre to the target's shape, then scales it if wanted. At equal size,
// or at equal shape without scaling, the result is the given image and shares its pixels.
cv::Mat FitMat(const cv::Mat& image, cv::Size target, Fit fit) {
    const cv::Size source = image.size();
    if (target == source) return image;
    cv::Mat fitted = image;
    if (std::int64_t{target.width} * source.height != std::int64_t{target.height} * source.width) {
        const double shape = static_cast<double>(target.width) / target.height;
        cv::Rect part(0, 0, source.width, source.height);
        // A target of wider shape loses rows at top and bottom, otherwise columns go at the sides.
        // From 1920x1080 to 720x1280 the shape is 0.5625: 607 columns fit, starting at (1920 -
        // 607) / 2 = 656, and rounding down to even leaves 606. The least is 1, as an empty part
        // couldn't be resized.
        if (shape > static_cast<double>(source.width) / source.height) {
            const int height = static_cast<int>(source.width / shape);
            part.y = (source.height - height) / 2;
            part.height = std::max(height / 2 * 2, 1);
        } else {
            const int width = static_cast<int>(shape * source.height);
            part.x = (source.width - width) / 2;
            part.width = std::max(width / 2 * 2, 1);
        }
        fitted = image(part).clone();
    }
    if (fit == Fit::CropAndScale && fitted.size() != target) {
        cv::Mat scaled;
        cv::resize(fitted, scaled, target, 0, 0, cv::INTER_LINEAR);
        return scaled;
    }
    return fitted;
}

Scaler::Scaler(const AVFrame& source, const AVFrame& target)
    : width_(target.width), height_(target.height), format_(target.format) {
    const AVPixelFormat from = withoutRange(source.format);
    const AVPixelFormat to = withoutRange(target.format);
    // FFmpeg ends the process over a format that it doesn't know.
    if (!sws_isSupportedInput(from) || !sws_isSupportedOutput(to)) return;
    const bool sourceFull = isFullRange(source.format, source.color_range);
    // A target that names no range follows the source; a YUVJ target is full range all the same.
    const bool keepsRange = target.color_range == AVCOL_RANGE_UNSPECIFIED;
    const bool targetFull =
        isFullRange(target.format, keepsRange && sourceFull ? AVCOL_RANGE_JPEG : target.color_range);

    // Cameras send it and encoders want it: worth a way of its own, many times as fast as FFmpeg's.
    planar_ = from == AV_PIX_FMT_YUV420P && to == AV_PIX_FMT_YUV420P && (sourceFull || !targetFull);
    // Stretching limited to full range isn't part of the libyuv way and goes through swscale.
    toLimited_ = sourceFull && !targetFull;
    if (planar_) return;

    context_ = sws_alloc_context();
    const std::pair<const char*, int> options[] = {
        {"srcw", source.width},    {"srch", source.height},   {"src_format", from},
        {"src_range", sourceFull}, {"dstw", target.width},    {"dsth", target.height},
        {"dst_format", to},        {"dst_range", targetFull}, {"sws_flags", SWS_BILINEAR}};
    for (const auto& [name, value] : options)
        av_opt_set_int(context_, name, value, 0);
    if (sws_init_context(context_, nullptr, nullptr) < 0) {
        sws_freeContext(context_);
        context_ = nullptr;
        return;
    }
    SetColorAttr(sourceFull, source.colorspace, targetFull);
}

Scaler::~Scaler() {
    sws_freeContext(context_);
}

int Scaler::ScaleFrame(const std::shared_ptr<AVFrame>& source, std::shared_ptr<AVFrame>& scaled) {
    scaled = NewAVFrameWithBuffer(width_, height_, format_);
    // A missing buffer needs no check of its own: ScaleFrameInto answers -1 for a null frame, and
    // `scaled` ends up null.
    const int result = ScaleFrameInto(source, scaled);
    if (result < 0) {
        scaled = nullptr;
    } else {
        av_frame_copy_props(scaled.get(), source.get());
    }
    return result;
}

int Scaler::ScaleFrameInto(const std::shared_ptr<AVFrame>& source, const std::shared_ptr<AVFrame>& target) {
    if (!source || !target) return -1;
    // Neither way checks that the frames have the formats and sizes that this scaler was built
    // for. The caller has to see to that, as GetScaler does by its comparison.
    if (planar_) return scalePlanar(*source, *target, toLimited_);
    const int result = sws_scale(context_, source->data, source->linesize, 0, source->height, target->data,
                                 target->linesize);
    if (result < 0) LOG_E() << "scale err:" << result;
    return result;
}

void Scaler::SetColorAttr(bool sourceFull, int colorSpace, bool targetFull) {
    int* inverseTable;
    int* table;
    int source, target, brightness, contrast, saturation;
    // Read first so that brightness, contrast and saturation can be written back unchanged.
    if (sws_getColorspaceDetails(context_, &inverseTable, &source, &table, &target, &brightness, &contrast,
                                 &saturation) < 0) {
        LOG_E() << "sws_getColorspaceDetails failed, ";
        return;
    }
    // Source and target get the same matrix, so from YUV to YUV only the range can change. Any
    // space but BT.709 counts as BT.601.
    const int* coefficients =
        sws_getCoefficients(colorSpace == AVCOL_SPC_BT709 ? SWS_CS_ITU709 : SWS_CS_ITU601);
    if (sws_setColorspaceDetails(context_, coefficients, sourceFull, coefficients, targetFull, brightness,
                                 contrast, saturation) < 0) {
        LOG_E() << "sws_setColorspaceDetails ";
    }
}

std::shared_ptr<Scaler> ScalerCache::GetScaler(const std::shared_ptr<AVFrame>& source,
                                               const std::shared_ptr<AVFrame>& target) {
    if (!source || !target) return nullptr;
    const auto known = std::find_if(entries_.begin(), entries_.end(), [&](const Entry& entry) {
        const Scaler& scaler = *entry.scaler;
        return scaler.width_ == target->width && scaler.height_ == target->height &&
               scaler.format_ == target->format && entry.sourceFormat == source->format &&
               entry.sourceWidth == source->width && entry.sourceHeight == source->height;
    });
    if (known != entries_.end()) return known->scaler;

    std::shared_ptr<Scaler> scaler(new Scaler(*source, *target));
    if (!scaler->works()) {
        LOG_E() << "no scaler from pixel format " << source->format << " to " << target->format;
        return nullptr;
    }
    // The scaler made first goes, even if it was used last; whoever still holds it keeps it alive
    // through the shared pointer. The second test is for a capacity of 0, where the cache still
    // holds one.
    if (entries_.size() >= capacity_ && !entries_.empty()) entries_.erase(entries_.begin());
    entries_.push_back({scaler, source->format, source->width, source->height});
    return scaler;
}

}  // namespace FrameUtil
