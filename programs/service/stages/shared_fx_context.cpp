#include "service/stages/shared_fx_context.h"

extern "C" {
#include <libavutil/frame.h>
#include <libavutil/imgutils.h>
}

#include <algorithm>

#include "foundation/log.h"
#include "service/stages/pipeline_frame.h"

namespace korva::vcam {

SharedFxContext::SharedFxContext(CapabilityDetection::Detect detect)
    : pool_(std::make_shared<Pool>()), detection_(std::move(detect)), models_(detection_.result()) {}

std::shared_ptr<AVFrame> SharedFxContext::AcquireFrame(int width, int height, int pixelFormat,
                                                       int alignment) {
    std::shared_ptr<AVFrame> frame;
    {
        std::lock_guard lock(pool_->lock);
        const auto found = std::ranges::find_if(pool_->idle, [&](const auto& idle) {
            return idle->width == width && idle->height == height && idle->format == pixelFormat;
        });
        if (found != pool_->idle.end()) {
            frame = std::move(*found);
            pool_->idle.erase(found);
        }
    }
    if (!frame) frame = FrameUtil::NewAVFrameWithBuffer(width, height, pixelFormat, alignment);
    if (!frame) return nullptr;
    AVFrame* const picture = frame.get();
    // The holder's last reference puts the picture back instead of freeing it.
    return {picture, [frame = std::move(frame), weak = std::weak_ptr(pool_)](AVFrame*) mutable {
                if (const auto pool = weak.lock()) {
                    std::lock_guard lock(pool->lock);
                    pool->idle.push_back(std::move(frame));
                }
            }};
}

void SharedFxContext::ReleaseIdleFrames() {
    std::lock_guard lock(pool_->lock);
    pool_->idle.clear();
}

void SharedFxContext::TrimFramePool(int width, int height) {
    std::lock_guard lock(pool_->lock);
    std::erase_if(pool_->idle,
                  [&](const auto& frame) { return frame->width != width || frame->height != height; });
}

bool SharedFxContext::PackI420(const PipelineFrame& frame, cv::Mat& work) {
    const AVFrame& picture = *frame.frame;
    const bool planar = picture.format == AV_PIX_FMT_YUV420P || picture.format == AV_PIX_FMT_YUVJ420P;
    if (!planar || picture.width % 2 != 0 || picture.height % 2 != 0) {
        LOG_E() << "no effect for a picture of " << picture.width << "x" << picture.height
                << ", pixel format " << picture.format;
        return false;
    }
    work.create(picture.height * 3 / 2, picture.width, CV_8U);
    return av_image_copy_to_buffer(work.data, static_cast<int>(work.total()), picture.data, picture.linesize,
                                   AV_PIX_FMT_YUV420P, picture.width, picture.height, 1) >= 0;
}

bool SharedFxContext::StoreI420(PipelineFrame& frame, const cv::Mat& work) {
    const int width = frame.frame->width;
    const int height = frame.frame->height;
    auto picture = AcquireFrame(width, height, AV_PIX_FMT_YUV420P, 1);
    if (!picture) return false;
    std::uint8_t* planes[4];
    int steps[4];
    av_image_fill_arrays(planes, steps, work.data, AV_PIX_FMT_YUV420P, width, height, 1);
    av_image_copy(picture->data, picture->linesize, const_cast<const std::uint8_t**>(planes), steps,
                  AV_PIX_FMT_YUV420P, width, height);
    picture->pts = frame.frame->pts;
    picture->pkt_dts = frame.frame->pkt_dts;
    frame.frame = std::move(picture);
    return true;
}

}  // namespace korva::vcam
