#pragma once

#include <atomic>
#include <chrono>
#include <cstdint>
#include <functional>
#include <mutex>
#include <optional>

#include "service/stages/pipeline_stage.h"

namespace korva::vcam {

/// Hands the finished pictures out and measures how many there are.
class OutputStage final : public IPipelineStage {
public:
    /// Writes a picture under a mode's index; false when it wasn't written.
    using Write = std::function<bool(const AVFrame& picture, int modeIndex)>;

    /// `algFps` gets the pictures written in each full second.
    OutputStage(Stages& stages, Write write, std::atomic<int>& algFps);

    [[nodiscard]] bool changes(const CameraConfig& /*config*/) const override { return false; }

    /// A new stream: pictures before `firstSequence` belong to the old one and are dropped. The first one
    /// that is written calls `onFirstFrame`, on the thread that writes it.
    void BeginStream(std::int64_t firstSequence, std::function<void()> onFirstFrame);
    void SetResolutionIndex(int modeIndex);

private:
    using Clock = std::chrono::steady_clock;

    void ProcessOne(PipelineFramePtr& frame) override;
    void CountFrame();

    Write write_;
    std::atomic<int>& algFps_;

    std::mutex state_;  ///< Guards the rest.
    int modeIndex_ = -1;
    std::int64_t firstSequence_ = 0;
    std::function<void()> onFirstFrame_;
    std::optional<Clock::time_point> windowStart_;  ///< Begins with a stream's first picture.
    int framesInWindow_ = 0;
};

}  // namespace korva::vcam
