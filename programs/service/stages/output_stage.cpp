/*
 * Writes pictures under a lock that BeginStream also takes, so a stream change waits for a write
 * in progress and shuts out older pictures afterwards. Callbacks run outside the lock.
 */
#include "service/stages/output_stage.h"

#include "foundation/log.h"

namespace korva::vcam {

using namespace std::chrono_literals;

OutputStage::OutputStage(Stages& stages, Write write, std::atomic<int>& algFps)
    : IPipelineStage(stages, "T4-Output", OnError::Drop), write_(std::move(write)), algFps_(algFps) {}

void OutputStage::BeginStream(std::int64_t firstSequence, std::function<void()> onFirstFrame) {
    std::lock_guard lock(state_);
    firstSequence_ = firstSequence;
    onFirstFrame_ = std::move(onFirstFrame);
    windowStart_.reset();
    framesInWindow_ = 0;
}

void OutputStage::SetResolutionIndex(int modeIndex) {
    std::lock_guard lock(state_);
    modeIndex_ = modeIndex;
}

void OutputStage::ProcessOne(PipelineFramePtr& frame) {
    {
        std::lock_guard lock(state_);  // None of an earlier stream is written after BeginStream().
        // The write function runs with the lock held, so it must not call back into BeginStream or
        // SetResolutionIndex.
        if (!frame->frame || frame->sequence < firstSequence_ || !write_(*frame->frame, modeIndex_)) return;
    }
    if (frame->onWritten) frame->onWritten();

    std::function<void()> onFirstFrame;
    {
        std::lock_guard lock(state_);
        // Without this second check an old picture could use up the new stream's first frame
        // callback.
        if (frame->sequence < firstSequence_) return;  // A new stream began meanwhile.
        CountFrame();
        onFirstFrame.swap(onFirstFrame_);
    }
    if (onFirstFrame) {
        LOG_I() << "First frame output via pipeline";
        onFirstFrame();
    }
}

// Call with state_ locked. The first picture only opens the window: at 30 a second, the thirtieth
// after it closes the window with a count of 30.
void OutputStage::CountFrame() {
    const auto now = Clock::now();
    if (!windowStart_) {
        windowStart_ = now;
        return;
    }
    ++framesInWindow_;
    if (now - *windowStart_ < 1s) return;
    algFps_ = framesInWindow_;
    framesInWindow_ = 0;
    windowStart_ = now;
}

}  // namespace korva::vcam
