#include "service/stages/pipeline_stage.h"

#include <exception>

#include "foundation/log.h"
#include "platform/system/thread_name.h"

namespace korva::vcam {

using namespace std::chrono_literals;

IPipelineStage::IPipelineStage(Stages& stages, const char* name, OnError onError)
    : name_(name), onError_(onError) {
    if (!stages.empty()) stages.back()->next_ = this;
    stages.push_back(this);
}

void IPipelineStage::Post(PipelineFramePtr frame) {
    {
        std::lock_guard lock(mailbox_);
        pending_.swap(frame);
    }
    mailboxChanged_.notify_one();
    // The replaced picture is released here, outside the lock.
}

void IPipelineStage::ClearPending() {
    std::lock_guard lock(mailbox_);
    pending_.reset();
}

void IPipelineStage::Restart() {
    StopWorker();
    {
        std::lock_guard lock(mailbox_);
        pending_.reset();
        stop_ = false;
    }
    worker_ = std::thread([this] { WorkerLoop(); });
}

void IPipelineStage::StopWorker() {
    {
        std::lock_guard lock(mailbox_);
        stop_ = true;
    }
    mailboxChanged_.notify_all();
    if (worker_.joinable()) worker_.join();
}

void IPipelineStage::WorkerLoop() {
    platform::nameThisThread(name_);
    PipelineFramePtr frame;
    while (TakePending(frame))
        Process(std::move(frame));
    OnWorkerExit();
}

void IPipelineStage::Process(PipelineFramePtr frame) {
    std::lock_guard lock(processing_);
    const qelog::RepeatFilter::Round round(repeats_);
    const auto begin = Clock::now();
    ProcessSafely(frame);
    const auto end = Clock::now();
    const double time = std::chrono::duration<double, std::micro>(end - begin).count();
    averageTime_ = averageTime_ > 0 ? 0.1 * time + 0.9 * averageTime_ : time;
    if (!frame) return;
    RecordTime(*frame);
    if (next_) {
        next_->Post(std::move(frame));
    } else {
        MaybeLogPipelineCapacity(*frame, end);
    }
}

bool IPipelineStage::TakePending(PipelineFramePtr& frame) {
    std::unique_lock lock(mailbox_);
    mailboxChanged_.wait(lock, [this] { return pending_ || stop_; });
    frame = std::move(pending_);
    return frame != nullptr;
}

void IPipelineStage::ProcessSafely(PipelineFramePtr& frame) {
    const PipelineFramePtr original = frame;
    try {
        ProcessOne(frame);
        return;
    } catch (const std::exception& error) {
        LOG_E() << name_ << ": " << error.what();
    } catch (...) {
        LOG_E() << name_ << ": unknown exception";
    }
    frame = onError_ == OnError::PassOn ? original : nullptr;
}

void IPipelineStage::RecordTime(PipelineFrame& frame) const {
    ++frame.stageCount;
    if (averageTime_ <= frame.slowestTime) return;
    frame.slowestStage = frame.stageCount;
    frame.slowestTime = averageTime_;
}

void IPipelineStage::MaybeLogPipelineCapacity(const PipelineFrame& frame, Clock::time_point now) {
    if (now < nextCapacityCheck_) return;
    nextCapacityCheck_ = now + 10s;
    if (frame.slowestTime <= 0) return;
    LOG_I() << "Pipeline capacity: est_max_fps=" << 1'000'000 / frame.slowestTime << " bottleneck=t"
            << frame.slowestStage << " avg=" << frame.slowestTime / 1000 << "ms";
}

}  // namespace korva::vcam
