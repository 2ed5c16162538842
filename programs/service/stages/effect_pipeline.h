#pragma once

#include <atomic>
#include <cstdint>
#include <functional>
#include <optional>
#include <utility>
#include <vector>

#include "service/stages/beauty_stage.h"
#include "service/stages/effect_stage.h"
#include "service/stages/output_stage.h"
#include "service/stages/overlay_stage.h"
#include "service/stages/shared_fx_context.h"

namespace korva::vcam {

/// The four stages of a picture: background effect, beauty, overlays, output. One thread starts, prepares and
/// stops, one at a time submits, and any may ask.
///
/// A picture that no stage would change is written on the submitting thread: its way over the threads of the
/// stages would cost more than the writing. The first one of a row still takes that way, so that each stage
/// can let go of what it used.
class EffectPipeline {
public:
    EffectPipeline(PipelineEffects effects, OutputStage::Write write, std::atomic<int>& algFps);
    ~EffectPipeline() { StopPipeline(); }

    /// The stages keep what they have loaded from one run to the next.
    void StartPipeline();
    void StopPipeline();

    /// A new camera stream of this size begins. `onFirstFrame` is called when its first picture was written.
    void PrepareStream(int width, int height, bool cameraChanged, std::function<void()> onFirstFrame);
    void SetResolutionIndex(int modeIndex) { output_.SetResolutionIndex(modeIndex); }

    /// Takes a picture in, with its capture time and number. False, without using a number, when the pipeline
    /// doesn't run or there is no picture.
    bool SubmitFrame(PipelineFramePtr frame);

    /// The background effect that was applied last; USE_NORMAL before the first, and once another is chosen.
    ControlType activeEffectType() const { return activeEffectType_; }
    /// Each layer's id and whether its video has ended.
    std::vector<std::pair<int, bool>> GetOverlayStatus() const { return overlay_.LayerStatus(); }

private:
    using Pauses = std::pair<bool, bool>;  ///< A picture's two flags.

    SharedFxContext context_;
    std::atomic<ControlType> activeEffectType_;
    std::atomic<std::int64_t> nextSequence_{0};
    std::atomic<bool> started_{false};
    /// Of the latest picture in the stages, if it was one that none changes. A stage that pauses lets go of
    /// nothing, so a picture with other pauses begins a new row.
    std::optional<Pauses> plainInStages_;
    std::weak_ptr<PipelineFrame> inStages_;  ///< The latest one that took the way over their threads.

    IPipelineStage::Stages stages_;
    // Pictures pass them in this order.
    EffectStage effect_;
    BeautyStage beauty_;
    OverlayStage overlay_;
    OutputStage output_;
};

}  // namespace korva::vcam
