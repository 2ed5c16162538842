#pragma once

#include <memory>
#include <mutex>
#include <vector>

#include "media/ffmpeg_reader.h"
#include "media/frame_util.h"
#include "service/stages/capabilities.h"
#include "service/stages/effect_models.h"

struct AVFrame;

namespace korva::vcam {

struct PipelineFrame;

/// What the background effects share: what this PC can do, models, pictures to write into, the video reader.
class SharedFxContext {
public:
    explicit SharedFxContext(CapabilityDetection::Detect detect = {});

    /// False while the graphics hardware is being examined. Until then no background effect is applied.
    [[nodiscard]] bool capabilityDone() const { return detection_.done(); }
    [[nodiscard]] const Capabilities& capabilities() const { return detection_.result(); }

    /// A picture to write into: a used one of this size and format when nobody holds it any more, else a new
    /// one. Its content is undefined. Null without memory. Any thread.
    std::shared_ptr<AVFrame> AcquireFrame(int width, int height, int pixelFormat, int alignment);
    /// Lets go of the pictures that nobody holds,
    void ReleaseIdleFrames();
    /// or only those of another size.
    void TrimFramePool(int width, int height);

    /// Copies a picture of 4:2:0 planes into one I420 buffer, which is made anew only for another size.
    /// False, and logged, for a picture of another format.
    [[nodiscard]] static bool PackI420(const PipelineFrame& frame, cv::Mat& work);
    /// Puts a pooled YUV420P picture with the buffer's content in the place of the frame's picture, whose
    /// size it must have and whose times it takes. False without memory.
    [[nodiscard]] bool StoreI420(PipelineFrame& frame, const cv::Mat& work);

    // These three are for the effect stage's thread.
    /// The benchmark may have run since the capabilities were detected.
    void RereadBenchmark() { detection_.rereadBenchmark(); }
    EffectModels& models() { return models_; }
    /// At most one background video is open at a time.
    media::FFmpegReader& BackgroundVideoReader() { return videoReader_; }

private:
    struct Pool {
        std::mutex lock;
        std::vector<std::shared_ptr<AVFrame>> idle;
    };
    /// Pictures that are still held find their way back, or end with their holder.
    std::shared_ptr<Pool> pool_;
    CapabilityDetection detection_;
    EffectModels models_;
    media::FFmpegReader videoReader_;
};

}  // namespace korva::vcam
