#include "service/overlay/canvas/canvas.h"

extern "C" {
#include <libavutil/frame.h>
}

#include <utility>

#include <libyuv.h>

#include "media/frame_util.h"

namespace korva::vcam {

namespace {
constexpr int kBytesPerPixel = 4;
}

Canvas::Canvas(cv::Size size)
    : size_(size),
      pool_(av_buffer_pool_init(static_cast<std::size_t>(size.area()) * kBytesPerPixel, nullptr)) {}

Canvas::~Canvas() {
    av_buffer_pool_uninit(&pool_);  // The pool stays until its last picture has come back.
}

bool Canvas::takesFormat(int pixelFormat) {
    return pixelFormat == AV_PIX_FMT_YUV420P || pixelFormat == AV_PIX_FMT_YUVJ420P ||
           pixelFormat == AV_PIX_FMT_BGRA;
}

bool Canvas::begin(const AVFrame& ground) {
    picture_ = FrameUtil::NewAVFrame();
    picture_->buf[0] = pool_ ? av_buffer_pool_get(pool_) : nullptr;
    if (!picture_->buf[0]) return false;
    const int step = size_.width * kBytesPerPixel;
    picture_->format = AV_PIX_FMT_BGRA;
    picture_->width = size_.width;
    picture_->height = size_.height;
    picture_->data[0] = picture_->buf[0]->data;
    picture_->linesize[0] = step;
    picture_->pts = ground.pts;
    picture_->pkt_dts = ground.pkt_dts;
    pixels_ = cv::Mat(size_, CV_8UC4, picture_->data[0]);

    if (ground.format == AV_PIX_FMT_BGRA) {
        libyuv::ARGBCopy(ground.data[0], ground.linesize[0], pixels_.data, step, size_.width, size_.height);
    } else {
        libyuv::I420ToARGB(ground.data[0], ground.linesize[0], ground.data[1], ground.linesize[1],
                           ground.data[2], ground.linesize[2], pixels_.data, step, size_.width, size_.height);
    }
    return true;
}

void Canvas::draw(Texture& texture, const Placement& placement) {
    const auto& [pixels, corner, opaque] = texture.sprite(placement, size_);
    if (pixels.empty()) return;
    cv::Mat covered = pixels_(cv::Rect(corner, pixels.size()));
    if (opaque) return pixels.copyTo(covered);
    const int step = static_cast<int>(covered.step);
    libyuv::ARGBBlend(pixels.data, static_cast<int>(pixels.step), covered.data, step, covered.data, step,
                      pixels.cols, pixels.rows);
}

std::shared_ptr<AVFrame> Canvas::finish() {
    pixels_.release();
    return std::exchange(picture_, nullptr);
}

}  // namespace korva::vcam
