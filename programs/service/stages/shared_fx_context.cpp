#include "service/stages/shared_fx_context.h"

extern "C" {
#include <libavutil/frame.h>
}

#include <algorithm>

namespace korva::vcam {

namespace {
constexpr int kScalers = 5;
}

SharedFxContext::SharedFxContext() : pool_(std::make_shared<Pool>()), scalers_(kScalers) {}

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

}  // namespace korva::vcam
