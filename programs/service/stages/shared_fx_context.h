#pragma once

#include <atomic>
#include <memory>
#include <mutex>
#include <vector>

#include "media/frame_util.h"

struct AVFrame;

namespace korva::vcam {

/// What the effects share.
class SharedFxContext {
public:
    SharedFxContext();

    /// A picture to write into: a used one of this size and format when nobody holds it any more, else a new
    /// one. Its content is undefined. Null without memory. Any thread.
    std::shared_ptr<AVFrame> AcquireFrame(int width, int height, int pixelFormat, int alignment);
    /// Lets go of the pictures that nobody holds,
    void ReleaseIdleFrames();
    /// or only those of another size.
    void TrimFramePool(int width, int height);

    /// For the effect stage's thread.
    FrameUtil::ScalerCache& scalers() { return scalers_; }

    /// False while somebody finds out what the graphics hardware can do: until then no background effect is
    /// applied.
    std::atomic<bool> capability_done{true};

private:
    struct Pool {
        std::mutex lock;
        std::vector<std::shared_ptr<AVFrame>> idle;
    };
    std::shared_ptr<Pool>
        pool_;  ///< Pictures that are still held find their way back, or end with their holder.
    FrameUtil::ScalerCache scalers_;
};

}  // namespace korva::vcam
