#pragma once

#include <chrono>
#include <cstdint>
#include <functional>
#include <memory>

extern "C" {
#include <libavutil/frame.h>
#include <libavutil/mathematics.h>
}

#include "service/stages/camera_config.h"
#include "vcam/whiteboard_file.h"

namespace korva::vcam {

/// One picture of the camera on its way through the stages, which hand it on and never share it.
struct PipelineFrame {
    /// When the picture is shown, counted from the start of its stream.
    [[nodiscard]] std::chrono::milliseconds time() const {
        const std::int64_t pts = frame->pts == AV_NOPTS_VALUE ? 0 : frame->pts;
        return std::chrono::milliseconds(av_rescale_q(pts, timeBase, {1, 1000}));
    }

    /// Beauty and overlays leave such a picture as it is.
    [[nodiscard]] bool is4K() const { return frame->width == 3840 || frame->height == 3840; }

    std::shared_ptr<AVFrame> frame;  ///< Missing in a frame that only wakes a stage.
    CameraConfig config;             ///< As it was when the picture came.
    std::int64_t sequence = 0;       ///< Counts the pictures of a pipeline.
    AVRational timeBase{1, 1000};    ///< Of the picture's pts.

    /// By the camera. Nothing just after a change, when the picture may be from before.
    std::optional<WhiteboardFile::Mirroring> mirroring = WhiteboardFile::Mirroring();

    std::function<void()> onWritten;  ///< Called on the thread that has written it; may be missing.

    bool privacyOn = false;         ///< The camera looks away: no stage touches the picture.
    bool pauseBlurReplace = false;  ///< No background effects.

    int stageCount = 0;      ///< How many stages it has passed.
    int slowestStage = 0;    ///< The number of the slowest of them, from 1 on,
    double slowestTime = 0;  ///< and its smoothed time in microseconds.
};

using PipelineFramePtr = std::shared_ptr<PipelineFrame>;

}  // namespace korva::vcam
