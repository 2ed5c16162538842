#pragma once

#include <chrono>
#include <condition_variable>
#include <mutex>
#include <thread>
#include <vector>

#include "foundation/log_repeats.h"
#include "service/stages/pipeline_frame.h"

namespace korva::vcam {

/// One step on a picture's way, on a thread of its own. At most one picture waits at its entrance; a newer
/// one takes its place. So a slow stage loses pictures but never delays them.
class IPipelineStage {
public:
    /// What becomes of a picture whose processing failed.
    enum class OnError { Drop, PassOn };

    using Stages = std::vector<IPipelineStage*>;

    /// Goes to the end of `stages`, and gets what the one before it has processed.
    IPipelineStage(Stages& stages, const char* name, OnError onError);
    /// The worker must have been stopped.
    virtual ~IPipelineStage() = default;
    IPipelineStage(const IPipelineStage&) = delete;
    IPipelineStage& operator=(const IPipelineStage&) = delete;

    /// Whether it has something to do to a picture with this configuration. Any thread.
    [[nodiscard]] virtual bool changes(const CameraConfig& config) const = 0;

    /// Any thread.
    void Post(PipelineFramePtr frame);
    void ClearPending();
    /// Does on the calling thread what the worker does with each picture, and not at the same time.
    void Process(PipelineFramePtr frame);

    /// Begins with an empty entrance. A worker that runs is stopped first.
    void Restart();
    /// Returns when the worker has ended; it still processes a picture that waits.
    void StopWorker();

protected:
    /// Works on the picture in place. An emptied pointer goes no further.
    virtual void ProcessOne(PipelineFramePtr& frame) = 0;
    /// The last call on the worker's thread.
    virtual void OnWorkerExit() {}

private:
    using Clock = std::chrono::steady_clock;

    void WorkerLoop();
    bool TakePending(PipelineFramePtr& frame);
    void ProcessSafely(PipelineFramePtr& frame);
    void RecordTime(PipelineFrame& frame) const;
    void MaybeLogPipelineCapacity(const PipelineFrame& frame, Clock::time_point now);

    const char* name_;
    OnError onError_;
    IPipelineStage* next_ = nullptr;

    std::mutex mailbox_;  ///< Guards the next three.
    std::condition_variable mailboxChanged_;
    PipelineFramePtr pending_;
    bool stop_ = false;

    std::thread worker_;
    std::mutex processing_;        ///< Guards the next three.
    qelog::RepeatFilter repeats_;  ///< What fails with one picture is likely to fail with each.
    double averageTime_ = 0;       ///< Microseconds.
    Clock::time_point nextCapacityCheck_{};
};

}  // namespace korva::vcam
